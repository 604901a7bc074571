import { $eventbus } from '#common/eventbus'
import { lang } from '#common/language'
import { Toast } from '#web/base'

/** Tells that files have joined the list of transfers, and leads there. */
export const tellTransfers = () =>
  void Toast({
    message: lang('文件已加入传输列表'),
    type: 'success',
    topValue: '60px',
    isGoCheck: true,
    onGoCheck: () => $eventbus.$emit('showTransferFileList'),
  })
