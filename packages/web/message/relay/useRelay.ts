import { computed, onScopeDispose, reactive, ref } from 'vue'
import { $eventbus } from '#common/eventbus'
import { copyOf, isRecord, textOf } from '#common/json'
import { lang } from '#common/language'
import { logger } from '#common/logger'
import { untilAnswered } from '#http/untilAnswered'
import { isRefused } from '#http/serviceError'
import { KWIMCache } from '#im/cache'
import { type RelayRow, ask } from '#im/client'
import { Toast, oneAtATime } from '#web/base'
import { type Relay, ownRow, readRelay, relayChanges } from './relayRecords'

/** The list that the user begins or goes on with, until the service has it. */
export function useRelay(given: Relay, closed: () => void) {
  const relay = reactive(copyOf(given))
  const isCreated = ref(!given.solitaireId)
  const isLoading = ref(!isCreated.value)
  /** The rows as the service has them. */
  const known = ref<RelayRow[]>([])
  /** One for each opening: what is sent again after a lost answer makes no second list. */
  const ownId = crypto.randomUUID()

  const written = () => {
    const { title, example, description, solitaireList } = relay
    return JSON.stringify([title, example, description, solitaireList.map(({ content }) => content)])
  }
  let begunWith = written()

  const changes = computed(() => relayChanges(known.value, relay.solitaireList))
  function load() {
    const { groupId, solitaireId } = given
    const end = () => {
      known.value = copyOf(relay.solitaireList)
      begunWith = written()
      isLoading.value = false
    }
    const request = {
      groupId,
      solitaireId,
      success(answer: unknown) {
        // without an answer the message's own copy stands
        if (isRecord(answer)) {
          const found = readRelay(answer)
          // the list of another group is none of this one's
          if (found.groupId && found.groupId !== groupId) isCreated.value = true
          else Object.assign(relay, found, { groupId })
        }
        end()
      },
      /** What the service no longer knows can begin anew. One that cannot be asked may know it still. */
      error(reason?: unknown) {
        if (!isRefused(reason)) return
        isCreated.value = true
        end()
      },
    }
    untilAnswered(KWIMCache.chat.loadSolitaire, request, {
      event: `relay${solitaireId}`,
      isWanted: () => isLoading.value,
    })
  }
  if (isLoading.value) load()
  onScopeDispose(() => (isLoading.value = false))

  /** A row without text is no row, unless somebody may still write in it. */
  function onInput(row: RelayRow) {
    if (row.content.trim() || row === relay.solitaireList.at(-1)) return
    relay.solitaireList = relay.solitaireList.filter(one => one !== row)
  }

  function addRow() {
    relay.solitaireList = [...relay.solitaireList, ownRow()].filter(({ content }) => content)
  }

  function request(): Promise<unknown> {
    const { groupId, title, description, example } = relay
    if (isCreated.value) {
      const solitaireList = copyOf(relay.solitaireList).filter(({ content }) => content.trim())
      const created = { groupId, solitaireId: ownId, title, description, example, solitaireList }
      return ask(KWIMCache.chat.createSolitaire, created)
    }
    const postData = { groupId, solitaireId: given.solitaireId, ...copyOf(changes.value) }
    logger.info({ message: '群接龙数据提交', extra: { groupId, solitaireId: given.solitaireId } })
    return ask(KWIMCache.chat.submitSolitaireRows, postData)
  }

  const [send, isSending] = oneAtATime(async () => {
    const answer = request()
    $eventbus.$emit('goToLatestMessage')
    try {
      await answer
      closed()
    } catch (reason) {
      logger.warn({ message: '群接龙数据提交失败', extra: { err: reason } })
      const isMuted = KWIMCache.getGroupManager().get(relay.groupId)?.isBanned
      Toast(lang(isMuted ? '您已被禁言，联系管理员解除' : textOf(reason) || '网络环境差，请稍后再试。'))
    }
  })

  const canSend = computed(() => {
    const { addList, updateList, removeList } = changes.value
    if (isLoading.value || isSending.value) return false
    if (isCreated.value) return addList.length > 0
    const hasRows = removeList.length < known.value.length || addList.length > 0
    return hasRows && addList.length + updateList.length + removeList.length > 0
  })
  const submit = () => void (canSend.value && send())

  const isOwn = ({ creator }: RelayRow) => creator === KWIMCache.chat.getUserNode()

  const isEdited = () => written() !== begunWith

  return { relay, isCreated, isLoading, canSend, isEdited, isOwn, onInput, addRow, submit }
}
