import { nextTick } from 'vue'
import { DigestFilter } from '#common/constants'
import { $eventbus } from '#common/eventbus'
import { logger } from '#common/logger'
import { newestRequest } from '#common/newestRequest'
import type { ConversationCategory } from '#common/records'
import { untilAnswered } from '#http/untilAnswered'
import { isError, serviceApi } from '#http'
import type { CategoryChat } from '#http/msgGroupCategory'
import { KWIMCache } from '#im/cache'
import {
  codeOf,
  isCustom,
  knownCategories,
  presetNames,
  readCategories,
  shownCategories,
  writeCategories,
} from '#web/shared/categories/storedCategories'

/** What the editor of a group ended with; nothing when it was left. */
export type EditorResult =
  | { type: 'save' | 'update'; data: ConversationCategory }
  | { type: 'delete' }
  | undefined

const asPreset = (category: ConversationCategory): ConversationCategory => {
  const code = codeOf(category)
  return { ...category, id: code, name: presetNames.get(code) ?? category.name }
}

const loading = newestRequest(() => KWIMCache.getDigestManager().session)
/** The service has still to say which ones there are. */
let isAsked = false

type Loaded = ConversationCategory[]

interface Asked {
  success: (list: Loaded) => void
  error: (reason: unknown) => void
}

async function getCategories({ success, error }: Asked) {
  const reply = await serviceApi.msgGroupCategory.getCategoryGroup()
  if (!isError(reply) && Array.isArray(reply)) return success(reply)
  const result = isError(reply) ? reply.response : reply
  logger.error({ message: '获取消息分组失败', extra: { result } })
  error(reply)
}

/**
 * Loads the categories of the conversation list, and shows them. It is over with the first answer; a service that
 * fails is asked again.
 */
export function initMsgCagegoryGroup(): Promise<void> {
  const isWanted = loading.begin()
  isAsked = true
  return new Promise(done =>
    untilAnswered(
      options => void getCategories(options),
      {
        async success(list: Loaded) {
          await take(list, isWanted)
          done()
        },
        error: () => done(),
      },
      { event: 'categories', isWanted, clock: KWIMCache.clock },
    ),
  )
}

/** Every connection asks, and mostly nothing is new. */
async function take(reply: Loaded, isWanted: () => boolean) {
  if (!isWanted()) return
  const before = JSON.stringify(shownCategories())
  await KWIMCache.getDigestManager().updateGroupLabel()
  if (!isWanted()) return
  isAsked = false
  const sorted = reply
    .filter(category => codeOf(category) !== DigestFilter.ALL)
    .toSorted((one, other) => (one.sort ?? 0) - (other.sort ?? 0))
  const presets = sorted.filter(({ preset }) => preset)
  const data = sorted.map(category => (category.preset ? asPreset(category) : category))
  const codeIdMap = Object.fromEntries(presets.map(category => [codeOf(category), category.id]))
  const stored = readCategories()
  if (JSON.stringify([stored?.data, stored?.codeIdMap]) !== JSON.stringify([data, codeIdMap])) {
    writeCategories(data, codeIdMap)
  }
  const outArr = shownCategories()
  if (JSON.stringify(outArr) !== before) $eventbus.$emit('onSortResult', { outArr, force: true })
}

function scrollToBtm(id: string) {
  void nextTick(() =>
    document.getElementById(`${id}_menu`)?.scrollIntoView({ block: 'nearest', inline: 'end' }),
  )
}

/** The shown ones first, with their new places. */
export const inOrder = (shown: ConversationCategory[], hidden: ConversationCategory[]) =>
  [...shown, ...hidden].map((category, index) => ({
    ...category,
    sort: index + 1,
    show: index < shown.length ? 1 : 0,
  }))

/** Keeps what the user has made of them. The service knows it, but an answer that is on its way does not. */
function keep(categories: ConversationCategory[]) {
  writeCategories(categories)
  if (isAsked) void initMsgCagegoryGroup()
}

/** Keeps a new order, and shows it. */
export function saveOrder(ordered: ConversationCategory[]) {
  keep(ordered)
  $eventbus.$emit('onSortResult', { outArr: ordered.filter(({ show }) => show) })
}

/** The service may have made the group though its answer was lost. Then that one counts, rather than a second. */
export async function createGroup(group: { name: string; chatList: CategoryChat[] }) {
  const known = readCategories()?.data.map(({ id }) => id)
  const reply = await serviceApi.msgGroupCategory.addCustomGroup(group)
  if (!isError(reply) || !known) return reply
  const now = await serviceApi.msgGroupCategory.getCategoryGroup()
  const isMade = (category: ConversationCategory) =>
    isCustom(category) && !known.includes(category.id) && category.name === group.name.trim()
  return (Array.isArray(now) && now.find(isMade)) || reply
}

/** A new group stands last in the bar. */
function addCategory(category: ConversationCategory) {
  const known = knownCategories()
  const hidden = known.filter(({ show }) => !show)
  saveOrder(inOrder([...known.filter(({ show }) => show), category], hidden))
  scrollToBtm(category.id)
}

/** Changes what is stored of a group, or forgets it. Returns the group, if there is one. */
export function changeGroup(id: string, change?: Partial<ConversationCategory>) {
  const data = readCategories()?.data ?? []
  const group = data.find(category => category.id === id)
  if (!group) return
  const { name = group.name, chatList = group.chatList } = change ?? {}
  const changed = { ...group, name, chatList }
  keep(data.flatMap(category => (category !== group ? category : change ? changed : [])))
  return changed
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
