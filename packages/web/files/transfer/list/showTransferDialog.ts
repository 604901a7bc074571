import { launch } from '#web/base'
import type { TransferList } from '../transferList'
import TransferDialog from './TransferDialog.vue'

/** The dialog fades before it goes. */
const fading = 300

let open: { close: () => void } | undefined

/** The list lives on without its dialog. */
export function showTransferDialog(list: TransferList, closed: () => void) {
  open?.close()
  const dialog = launch<InstanceType<typeof TransferDialog>['$props']>(TransferDialog, {
    list,
    visible: false,
    onHide() {
      if (open !== dialog) return
      open = undefined
      dialog.update({ visible: false })
      setTimeout(dialog.close, fading)
      closed()
    },
  })
  open = dialog
  dialog.update({ visible: true })
}
