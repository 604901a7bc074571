import { onActivated, shallowRef } from 'vue'
import { $eventbus } from '#common/eventbus'
import { fieldsOf } from '#common/json'
import { logger } from '#common/logger'
import { newestRequest } from '#common/newestRequest'
import { type PageEvents } from '#common/pageEvents'
import { untilAnswered } from '#common/untilAnswered'
import { KWIMCache } from '#im/cache'
import { IMMessage } from '#im/cache/messages/message'
import { useBusEvents } from '#web/base'

const most = 200

/** The messages that the user has put off. The service keeps them, and its pushes take handled ones off the list. */
export function useLaterList() {
  const laterList = shallowRef<IMMessage[]>([])
  const isLoading = shallowRef(false)
  /** The service could not be reached: there may be more. */
  const hasFailed = shallowRef(false)
  const loading = newestRequest(() => KWIMCache.getDigestManager().session)

  function getLaterList() {
    const isWanted = loading.begin()
    isLoading.value = true
    untilAnswered(
      options => KWIMCache.getMessageManager().getLaterMessageList(options),
      {
        token: KWIMCache.getAccessToken() ?? '',
        pageNum: 1,
        pageSize: most,
        success({ list, total }: { list: IMMessage[]; total: number }) {
          if (!isWanted()) return
          laterList.value = list
          isLoading.value = hasFailed.value = false
          $eventbus.$emit('initLaterCount', total)
        },
        error(err: unknown) {
          isLoading.value = false
          hasFailed.value = true
          logger.error({ message: '获取稍后处理列表失败', extra: { err } })
        },
      },
      { event: 'laterList', isWanted, clock: KWIMCache.clock },
    )
  }

  /** A new one may come by push, and with the list that is on its way. */
  function add(message: unknown) {
    if (!(message instanceof IMMessage)) return
    laterList.value = [message, ...laterList.value.filter(({ id }) => id !== message.id)]
  }

  function remove(idList: unknown) {
    const ids = new Set(Array.isArray(idList) ? idList.map(String) : [])
    laterList.value = laterList.value.filter(({ laterEventId }) => !ids.has(String(laterEventId)))
  }

  function onLaterListChange(...[{ type, obj }]: PageEvents['onLaterListChange']) {
    const { message, idList } = fieldsOf(obj)
    if (type === 'reload') return getLaterList()
    // an answer from before the change would undo it
    if (isLoading.value) getLaterList()
    if (type === 'add') add(message)
    else remove(idList)
  }

  getLaterList()
  let isFirst = true
  onActivated(() => {
    if (!isFirst) getLaterList()
    isFirst = false
  })
  useBusEvents({ onLaterListChange })

  return { laterList, isLoading, hasFailed }
}
