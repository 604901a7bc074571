export { openSafeGuardDialog } from './safeGuard/openSafeGuardDialog'
