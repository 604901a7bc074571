import { debounceCall } from '#common/calls'
import { tellTransfers } from '#web/shared/tellTransfers'

/** Of several files in a row it tells once. */
export const showTransferListToast = debounceCall(tellTransfers, 500)
