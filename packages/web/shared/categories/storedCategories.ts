import { computed, shallowRef } from 'vue'
import { attempt } from '#common/attempt'
import { DigestFilter, digestFilters } from '#common/constants'
import type { ConversationCategory } from '#common/records'
import { storage, storageKeys } from '#common/storage'
import { vuexBridge } from '#common/vuexBridge'
import { KWIMCache } from '#im/cache'
import { follow } from '#web/base'

/** A group that the user put together. */
const CUSTOM = '100'

export const presetNames = new Map<string, string>(digestFilters.map(({ code, label }) => [code, label]))

export const codeOf = ({ code }: ConversationCategory) => String(code ?? '')
export const isCustom = (category: ConversationCategory) => codeOf(category) === CUSTOM
export const isPreset = (category: ConversationCategory) => presetNames.has(codeOf(category))

export interface StoredCategories {
  /** Whose they are: several people may use this computer. */
  memberId?: string
  /** All but "全部", in their order, also those that this client does not know. */
  data: ConversationCategory[]
  /** The client's own filters go by their codes: code → the service's id. */
  codeIdMap: Record<string, string>
}

const memberId = () => vuexBridge.getLogonUser()?.member_id ?? ''

/** Screens follow the record through it; the record itself stays in the storage. */
const changes = shallowRef(0)

export function readCategories(): StoredCategories | undefined {
  void changes.value
  const stored = storage.get<StoredCategories>(storageKeys.conversationCategories)
  return Array.isArray(stored?.data) && stored.memberId === memberId() ? stored : undefined
}

export function writeCategories(data: ConversationCategory[], codeIdMap = readCategories()?.codeIdMap ?? {}) {
  const record: StoredCategories = { memberId: memberId(), data, codeIdMap }
  storage.set(storageKeys.conversationCategories, record)
  changes.value++
}

/** Others belong to newer clients, or to labels that no group of the user's has. */
export function isKnown(category: ConversationCategory): boolean {
  const labels = KWIMCache.getDigestManager().getLabelCate()
  return isPreset(category) || isCustom(category) || Object.hasOwn(labels, codeOf(category))
}

/** Always the first tab, and never stored. */
export const allConversations: ConversationCategory = {
  id: DigestFilter.ALL,
  code: DigestFilter.ALL,
  name: presetNames.get(DigestFilter.ALL)!,
  preset: 1,
  show: 1,
  sort: 0,
}

/** Until the service has told the user's own order. */
const presets = digestFilters
  .map(({ code, label }, sort) => ({ id: code, code, preset: 1, show: 1, sort, name: label }))
  .filter(({ code }) => code !== DigestFilter.ALL)

/** The categories that this client can show, also those that the user has hidden. */
export const knownCategories = (): ConversationCategory[] =>
  (readCategories()?.data ?? presets).filter(isKnown)
export const shownCategories = (): ConversationCategory[] => knownCategories().filter(({ show }) => show)

/** The tabs above the conversations. */
export function useShownCategories() {
  // this computer knows them before the service answers
  void attempt('读取群标签', () => KWIMCache.getDigestManager().updateGroupLabel())
  // the conversations change all the time, the labels hardly ever
  const labels = computed(() => Object.keys(follow(KWIMCache.getDigestManager()).getLabelCate()).join())
  return computed(() => {
    void labels.value
    return [allConversations, ...shownCategories()]
  })
}
