// What the shell makes the map screen of. It is loaded apart from the rest of the program.
export { MindMap } from './mindmap';
export { SubHeader } from './sub_header';
export { makeBoardHeader } from '../component_kit/board_header';
