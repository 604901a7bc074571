import { onActivated } from 'vue'
import { $eventbus } from '#common/eventbus'
import { fieldsOf } from '#common/json'
import type { PageEvents } from '#common/pageEvents'
import { KWIMCache } from '#im/cache'
import { IMMessage } from '#im/cache/messages/message'
import { ask } from '#im/client'
import { useBusEvents } from '#web/base'
import { usePagedList } from '#web/shared/paging/usePagedList'

const pageSize = 200

/** The messages that the user has put off. The service keeps them, and its pushes take handled ones off the list. */
export function useLaterList() {
  const list = usePagedList<{ list: IMMessage[]; total: number }, IMMessage>({
    event: '稍后处理列表',
    isQuiet: true,
    pageSize,
    shrinks: true,
    ask(pageNum) {
      const token = KWIMCache.getAccessToken() ?? ''
      return ask(KWIMCache.getMessageManager().getLaterMessageList, { token, pageNum, pageSize })
    },
    read: page => page.list,
    keyOf: ({ id }) => id,
    isMore: ({ total }, held) => held < total,
    took: ({ total }) => $eventbus.$emit('initLaterCount', total),
  })
  const { data: laterList } = list

  /** A new one may come by push, and with the list that is on its way. */
  function add(message: unknown) {
    if (!(message instanceof IMMessage)) return
    laterList.value = [message, ...laterList.value.filter(({ id }) => id !== message.id)]
  }

  function remove(idList: unknown) {
    const ids = new Set(Array.isArray(idList) ? idList.map(String) : [])
    laterList.value = laterList.value.filter(({ laterEventId }) => !ids.has(String(laterEventId)))
    // others may wait behind what is loaded
    if (!list.isWhole.value) list.goOn()
  }

  function onLaterListChange(...[{ type, obj }]: PageEvents['onLaterListChange']) {
    const { message, idList } = fieldsOf(obj)
    if (type === 'reload') return list.refresh()
    // an answer from before the change would undo it
    if (list.isLoading.value) list.refresh()
    if (type === 'add') add(message)
    else remove(idList)
  }

  list.refresh()
  let isFirst = true
  onActivated(() => {
    if (!isFirst) list.refresh()
    isFirst = false
  })
  useBusEvents({ onLaterListChange })

  return { ...list, laterList }
}
