export { openLink } from './openLink'
