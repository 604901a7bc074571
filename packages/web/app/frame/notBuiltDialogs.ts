import { onBeforeUnmount } from 'vue'
import { useRoute } from 'vue-router'
import { $eventbus } from '#common/eventbus'
import { updateActiveMenu } from '#common/navMenu'
import { notBuilt } from '#common/notBuilt'
import { useMainStore } from '#web/base'

/** Dialogs and panels that an event opens and nobody has built yet. Whoever builds one takes its line out. */
const missing = [
  'showTransferFileList',
  // beside a conversation
  'showHistoryRecord',
  'showDetailRecord',
  'showAtReplyRecord',
  'showRecordHandler',
  'openGroupAnnouncement',
  'openGroupRobotDetails',
  'openRobotMessageDeatil',
  'openDingDialog',
  'openSolitaireDialog',
  'openLightApp',
  'openRightWebview',
  'openRobot',
  'onOpenLocalHtml',
] as const

/** Tells the user who asked for one. The entry of the page on show is the marked one again. */
export function useNotBuiltDialogs() {
  const main = useMainStore()
  const route = useRoute()
  for (const event of missing) {
    const tell = () => void notBuilt(event).catch(() => updateActiveMenu(main, route))
    $eventbus.$on(event, tell)
    onBeforeUnmount(() => $eventbus.$off(event, tell))
  }
}
