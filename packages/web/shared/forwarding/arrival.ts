import { watch } from 'vue'
import { KWIMCache } from '#im/cache'
import { SEND_STATE } from '#im/cache/config/vocabulary'
import type { IMMessage } from '#im/cache/messages/message'
import { follow } from '#web/base/recordSignals'
import { useCommonStore } from '#web/base/store/common'
import type { SelectedTarget } from './targets'

/** Whether the service has taken it, once that is known. */
const hasLeft = (message: IMMessage) =>
  new Promise<boolean>(resolve => {
    const stop = watch(
      () => follow(message).sendState,
      state => {
        if (state === SEND_STATE.SENDSTART) return
        resolve(state !== SEND_STATE.SENDERROR)
        // the first call comes before there is anything to stop
        queueMicrotask(() => stop())
      },
      { immediate: true },
    )
  })

async function hasArrived(target: SelectedTarget) {
  const id = target.id || target.member_id || ''
  const onTheirWay = KWIMCache.getMessageManager()
    .listOf(id)
    .getAll()
    .filter(({ sendState }) => sendState === SEND_STATE.SENDSTART)
  const haveLeft = await Promise.all(onTheirWay.map(hasLeft))
  return !haveLeft.includes(false)
}

/** Those to whom all that is on its way gets. Without a connection that would be a long wait, and everybody counts. */
export async function reachedOf<Target extends SelectedTarget>(
  targets: readonly Target[],
): Promise<Target[]> {
  if (!useCommonStore().onLine) return [...targets]
  const given = [...targets]
  const haveArrived = await Promise.all(given.map(hasArrived))
  return given.filter((_target, index) => haveArrived[index])
}
