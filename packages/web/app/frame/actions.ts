export { cleanCacheConfirm as showErrorBox } from '#web/base'
export { switchSpace } from '../tenant/actions'
export { openNavMenu } from './openNavMenu'
