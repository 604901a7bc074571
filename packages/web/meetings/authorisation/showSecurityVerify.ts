/*
 * Launches the verification page as a dialog and keeps each one in a module-wide set until it
 * reports itself closed, so that the end of one, or the returned `close`, takes the others along.
 */
import type { HostedMessage } from '#common/hostedPages'
import { type Launched, launch } from '#web/base'
import SecurityVerify from './SecurityVerify.vue'

export interface SecurityVerifyOptions {
  url: string
  /** CSS lengths of the page. */
  width?: string
  height?: string
  partition?: string
  callback?: (message: HostedMessage) => void
  tencentAuthCallBack?: (message: HostedMessage) => void
  onClose?: () => void
}

const open = new Set<Launched<SecurityVerifyOptions>>()

/** Closing one closes all. */
export function showSecurityVerify(options: SecurityVerifyOptions) {
  // A copy is walked, since `closed` deletes from the set meanwhile.
  const closeAll = () => [...open].toReversed().forEach(dialog => dialog.close())
  const container = document.querySelector('.KW-container') ?? undefined
  const shown = launch(SecurityVerify, options, {
    container,
    closed() {
      // Taken out first, or closeAll would close this one again.
      open.delete(shown)
      options.onClose?.()
      closeAll()
    },
  })
  open.add(shown)
  return { close: closeAll }
}
