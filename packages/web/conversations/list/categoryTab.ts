import { computed, defineAsyncComponent, shallowRef } from 'vue'
import { useRouter } from 'vue-router'
import { DigestFilter } from '#common/constants'
import { $eventbus } from '#common/eventbus'
import type { ConversationCategory } from '#common/records'
import { KWIMCache } from '#im/cache'
import { useBusEvents } from '#web/base'
import { closedRoute, isInMessages } from '#web/shared/place'
import { type ChosenTab, chatIdMapOf } from '../categories/bar/useTabs'
import FsDigestBar from './FsDigestBar.vue'
import { loadTabLists, tabLists } from './tabLists'

const FsAgent = defineAsyncComponent(() => import('../agents/FsAgent.vue'))

/** Which conversations a list shows. */
export interface ListConditions {
  type: 'chat' | 'filterGroups' | 'custom'
  id?: string
  name?: string
  code?: string | number
  /** Id → kind of the conversations in a group that the user put together. */
  chatIdMap?: Record<string, string>
}

const { ALL, CHAT, UNREAD, AI, AT_ME, LATER, FOLLOW, SUBSCRIPTION, URGENT } = DigestFilter
const presets: string[] = [ALL, UNREAD, AI, AT_ME, LATER, FOLLOW, SUBSCRIPTION, URGENT]

function conditionsOf([id, chatIdMap, name, code]: ChosenTab): ListConditions | undefined {
  if (id === CHAT) return { type: 'chat' }
  if (presets.includes(id)) return
  const isLabel = code !== undefined && Object.hasOwn(KWIMCache.getDigestManager().getLabelCate(), code)
  return isLabel ? { type: 'filterGroups', id, name, code } : { type: 'custom', chatIdMap, id, name }
}

/** The chosen tab above the conversations: which list it shows, and of what. */
export function useCategoryTab(openId: () => string) {
  const router = useRouter()
  const digestType = shallowRef<string>(ALL)
  const conditions = shallowRef<ListConditions>()
  const isHere = () => isInMessages(router.currentRoute.value)
  const showList = () => void router.replace(closedRoute())
  /** Tabs also change by what another device does, which must not call the user back from elsewhere. */
  const close = () => void (isHere() && showList())

  function onSwitchDigest(...tab: ChosenTab) {
    const [id] = tab
    // chosen once more, a tab whose list could not be loaded tries again
    if (id !== ALL && id !== AI) void loadTabLists()
    if (id === digestType.value) return
    digestType.value = id
    if (id === UNREAD) $eventbus.$emit('unreadListChange')
    conditions.value = conditionsOf(tab)
    close()
  }

  function changeMembers(chatIdMap: Record<string, string>) {
    if (conditions.value) conditions.value = { ...conditions.value, chatIdMap }
  }

  /** The open conversation closes when the user's group no longer holds it. Those with a label are not listed there. */
  function onMayUpdate(category: ConversationCategory) {
    if (conditions.value?.type !== 'custom' || category.id !== conditions.value.id) return
    const chatIdMap = chatIdMapOf(category)
    if (!Object.hasOwn(chatIdMap, openId())) close()
    changeMembers(chatIdMap)
  }

  useBusEvents({
    onUpdateConditions({ id, chatIdMap }) {
      if (!id || id === conditions.value?.id) changeMembers(chatIdMap)
    },
    onMayUpdate,
    switchBtmTab: () => isHere() || showList(),
    onSortResult({ outArr, force }) {
      const category = force && outArr.find(({ id }) => id === conditions.value?.id)
      if (category) onMayUpdate(category)
    },
  })

  const list = computed(() => {
    if (digestType.value === ALL) return FsDigestBar
    return digestType.value === AI ? FsAgent : tabLists.value?.listOf(digestType.value)
  })
  return { list, conditions, onSwitchDigest }
}
