// What the shell makes the map screen of. It is loaded apart from the rest of the program.
export { FastCaptureView } from './fast_capture';
export { MindMap } from './mindmap';
export { RadialView } from './radial';
export { SubHeader } from './sub_header';
export { makeBoardHeader } from '../header/board_header';
