export { PeopleControls } from './expanded_sidebar_content';
export { ChatTours } from './tours';
