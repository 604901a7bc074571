export { openApplicationEditor } from './editor/openApplicationEditor'
