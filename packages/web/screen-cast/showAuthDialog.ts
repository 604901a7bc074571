import { lang } from '#common/language'
import { launch } from '#web/base'
import AuthDialog from './AuthDialog.vue'

export interface AuthDialogOptions {
  title?: string
  desc?: string
  /** A picture's address; empty for none. */
  img?: string
  cancelText?: string
  confirmText?: string
  onConfirm?: () => void
  onCancel?: () => void
}

/** Asks the user to allow something in the system's settings. */
export function showAuthDialog(options: AuthDialogOptions) {
  const { onConfirm, onCancel, ...look } = options
  return launch(AuthDialog, {
    title: lang('开启近场发现蓝牙授权，可免输共享码投屏'),
    desc: lang(
      '授权后，可使用蓝牙和超声波发现附近的 Rooms会议室进行一键投屏和开会（Rooms 需同步设置为允许被发现）',
    ),
    cancelText: lang('暂不授权'),
    confirmText: lang('去授权'),
    ...look,
    onConfirm,
    onCancel,
  })
}
