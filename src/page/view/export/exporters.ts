export { PaperExporter } from './paper_exporter';
export { ProjectBoardExporter } from './project_board_exporter';
export { ProjectExporter } from './project_exporter';
