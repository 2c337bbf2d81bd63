/*
 * Hands Vite the page's settings, which come from `tools/parts.js`.
 */
import { pageConfig } from './tools/parts.js';

export default pageConfig;
