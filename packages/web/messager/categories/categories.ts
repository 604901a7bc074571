import { nextTick } from 'vue'
import { digestFilters } from '#common/constants'
import { $eventbus } from '#common/eventbus'
import { logger } from '#common/logger'
import { newestRequest } from '#common/newestRequest'
import { type ConversationCategory } from '#common/records'
import { storage, storageKeys } from '#common/storage'
import { isError, serviceApi } from '#http'
import { KWIMCache } from '#im/cache'

/** A group that the user put together. */
const customGroup = '100'
const presetNames = new Map<string, string>(digestFilters.map(({ code, label }) => [code, label]))

interface StoredCategories {
  /** All of them in their order, also those that this client does not know. */
  data: ConversationCategory[]
  /** The client's own filters go by their codes: code → the service's id. */
  codeIdMap: Record<string, string>
}

/** What the editor of a group ended with; nothing when it was left. */
export type EditorResult =
  | { type: 'save' | 'update'; data: ConversationCategory }
  | { type: 'delete' }
  | undefined

const codeOf = ({ code }: ConversationCategory) => String(code ?? '')

/** Others belong to newer clients, or to labels that no group of the user's has. */
function isKnown(category: ConversationCategory) {
  const code = codeOf(category)
  const labels = KWIMCache.getDigestManager().getLabelCate()
  return presetNames.has(code) || code === customGroup || Object.hasOwn(labels, code)
}

const asPreset = (category: ConversationCategory): ConversationCategory => {
  const code = codeOf(category)
  return { ...category, id: code, name: (category.show && presetNames.get(code)) || category.name }
}

const loading = newestRequest()

/** Loads the categories of the conversation list, and shows them. */
export async function initMsgCagegoryGroup(): Promise<void> {
  const isWanted = loading.begin()
  const reply = await serviceApi.msgGroupCategory.getCategoryGroup()
  if (!isWanted()) return
  if (isError(reply) || !Array.isArray(reply)) {
    const result = isError(reply) ? reply.response : reply
    return logger.error({ message: '获取消息分组失败', extra: { result } })
  }
  await KWIMCache.getDigestManager().updateGroupLabel()
  const sorted = reply.toSorted((one, other) => (one.sort ?? 0) - (other.sort ?? 0))
  const presets = sorted.filter(({ preset }) => preset)
  const data = sorted.map(category => (category.preset ? asPreset(category) : category))
  const codeIdMap = Object.fromEntries(presets.map(category => [codeOf(category), category.id]))
  storage.set(storageKeys.conversationCategories, { data, codeIdMap } satisfies StoredCategories)
  const outArr = data.filter(category => category.show && isKnown(category))
  $eventbus.$emit('onSortResult', { outArr, force: true })
}

function scrollToBtm(id: string) {
  void nextTick(() =>
    document.getElementById(`${id}_menu`)?.scrollIntoView({ block: 'nearest', inline: 'end' }),
  )
}

/** A new group stands last in the bar. */
function addCategory(category: ConversationCategory) {
  const { data = [], codeIdMap = {} } = storage.get<Partial<StoredCategories>>(
    storageKeys.conversationCategories,
    {},
  )
  const known = data.filter(isKnown)
  const shown = [...known.filter(({ show }) => show), category]
  const hidden = known.filter(({ show }) => !show)
  const ordered = [...shown, ...hidden].map((one, index) => ({
    ...one,
    sort: index + 1,
    show: index < shown.length ? 1 : 0,
  }))
  storage.set(storageKeys.conversationCategories, { data: ordered, codeIdMap } satisfies StoredCategories)
  $eventbus.$emit('onSortResult', { outArr: ordered.slice(0, shown.length) })
  scrollToBtm(category.id)
}

/** Takes over what the user did to a group in its editor. */
export function handleResult(result: EditorResult, editedId = '') {
  if (result?.type === 'save') addCategory(result.data)
  if (result?.type === 'delete') $eventbus.$emit('onCustonSessionChange', { type: 'delete', id: editedId })
  if (result?.type === 'update') {
    const { data } = result
    $eventbus.$emit('onCustonSessionChange', { type: 'update', id: data.id, data })
  }
}
