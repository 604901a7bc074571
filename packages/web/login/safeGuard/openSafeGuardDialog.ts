import type { SafeGuardConfig } from '#common/actions/login'
import { launch } from '#web/base'
import SafeGuardDialog from './SafeGuardDialog.vue'

/** Has the user confirm a sensitive action on the phone. */
export const openSafeGuardDialog = (config: SafeGuardConfig) =>
  launch(SafeGuardDialog, config, { container: document.querySelector('.KW-container') ?? undefined })
