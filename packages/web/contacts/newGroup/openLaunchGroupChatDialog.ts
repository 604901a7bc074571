import type { LaunchGroupChatOptions } from '#common/actions/contacts'
import { launch } from '#web/base'
import LaunchGroupChatDialog from './LaunchGroupChatDialog.vue'

/** Opens a form of its own each time. */
export const openLaunchGroupChatDialog = (options: LaunchGroupChatOptions) =>
  launch(LaunchGroupChatDialog, options, { container: document.querySelector('.KW-container') ?? undefined })
