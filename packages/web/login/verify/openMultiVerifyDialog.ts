import type { SpaceSwitch } from '#http/common'
import type { DoubleLoginWay } from '#http/loginRecords'
import { launch } from '#web/base'
import type { TargetSpace } from './doubleLogin'
import MultiVerify from './MultiVerify.vue'

interface MultiVerifyOptions {
  /** From the refusal of the switch. */
  doubleLoginList: DoubleLoginWay[]
  doubleToken: string
  qzInfo: TargetSpace
  /** Gets the accepted switch, once. Closing the dialog calls nothing. */
  success: (reply: SpaceSwitch) => void
}

/** Asks a signed-in user for the second factor that a switch of tenant needs. */
export const openMultiVerifyDialog = (options: MultiVerifyOptions) =>
  launch(MultiVerify, options, { container: document.querySelector('.KW-container') ?? undefined })
