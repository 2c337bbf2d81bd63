export { Import } from '../tavorell/import';
export { ImportMindmaps } from './import_mindmaps';
export { ImportTavorellCloud } from './tavorell_cloud/import_tavorell_cloud_mindmaps';
