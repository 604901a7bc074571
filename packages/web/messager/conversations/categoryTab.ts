/*
 * Turns the chosen tab into a list component and the conditions that narrow it. Choosing a tab
 * sets both and closes the open conversation; later bus events replace just the members inside the
 * conditions. Closing takes effect only while the user is among the messages, since these events
 * also arrive when the user is elsewhere. Presets other than the chat one have no conditions.
 */
import { type Component, computed, defineAsyncComponent, shallowRef } from 'vue'
import { useRouter } from 'vue-router'
import { DigestFilter } from '#common/constants'
import { $eventbus } from '#common/eventbus'
import { type ConversationCategory } from '#common/records'
import { KWIMCache } from '#im/cache'
import { useBusEvents } from '#web/base'
import { closedRoute, isInMessages } from '../place'
import { type ChosenTab, chatIdMapOf } from '../categories/bar/useTabs'
import FsChat from './FsChat.vue'
import FsDigestBar from './FsDigestBar.vue'
import FsGroupAndChat from './FsGroupAndChat.vue'
import FsPubaccount from './FsPubaccount.vue'
import FsUnread from './FsUnread.vue'
import FsAtMe from './messages/FsAtMe.vue'
import FsFollow from './messages/FsFollow.vue'
import FsLater from './messages/FsLater.vue'
import FsUrgent from './messages/FsUrgent.vue'

const FsAgent = defineAsyncComponent(() => import('../agents/FsAgent.vue'))

/** Which conversations a list shows. */
export interface ListConditions {
  /**
   * As conditionsOf builds them, "filterGroups" comes with a code, "custom" with a chatIdMap, and
   * "chat" with nothing else.
   */
  type: 'chat' | 'filterGroups' | 'custom'
  id?: string
  name?: string
  code?: string | number
  /** Id → kind of the conversations in a group that the user put together. */
  chatIdMap?: Record<string, string>
}

const presets = new Map<string, Component>([
  [DigestFilter.ALL, FsDigestBar],
  [DigestFilter.AT_ME, FsAtMe],
  [DigestFilter.CHAT, FsChat],
  [DigestFilter.UNREAD, FsUnread],
  [DigestFilter.LATER, FsLater],
  [DigestFilter.FOLLOW, FsFollow],
  [DigestFilter.SUBSCRIPTION, FsPubaccount],
  [DigestFilter.URGENT, FsUrgent],
  [DigestFilter.AI, FsAgent],
])

function conditionsOf([id, chatIdMap, name, code]: ChosenTab): ListConditions | undefined {
  // Must come before the presets check: CHAT is a preset too and would otherwise end up without
  // conditions.
  if (id === DigestFilter.CHAT) return { type: 'chat' }
  if (presets.has(id)) return
  // A code makes a label only if the label table has it as a key. With no code, or an unknown one,
  // the tab counts as a group the user put together.
  const isLabel = code !== undefined && Object.hasOwn(KWIMCache.getDigestManager().getLabelCate(), code)
  return isLabel ? { type: 'filterGroups', id, name, code } : { type: 'custom', chatIdMap, id, name }
}

/** The chosen tab above the conversations: which list it shows, and of what. */
export function useCategoryTab(openId: () => string) {
  const router = useRouter()
  const digestType = shallowRef<string>(DigestFilter.ALL)
  const conditions = shallowRef<ListConditions>()
  const isHere = () => isInMessages(router.currentRoute.value)
  const showList = () => void router.replace(closedRoute())
  /** Tabs also change by what another device does, which must not call the user back from elsewhere. */
  const close = () => void (isHere() && showList())

  function onSwitchDigest(...tab: ChosenTab) {
    const [id] = tab
    // Choosing the tab that is already shown must not close the open conversation.
    if (id === digestType.value) return
    digestType.value = id
    if (id === DigestFilter.UNREAD) $eventbus.$emit('unreadListChange')
    conditions.value = conditionsOf(tab)
    close()
  }

  function changeMembers(chatIdMap: Record<string, string>) {
    // A shallowRef notices a new object, not a changed field, so the conditions are copied. Where
    // there are none, nothing is created.
    if (conditions.value) conditions.value = { ...conditions.value, chatIdMap }
  }

  /** The open conversation closes when the user's group no longer holds it. Those with a label are not listed there. */
  function onMayUpdate(category: ConversationCategory) {
    if (conditions.value?.type !== 'custom' || category.id !== conditions.value.id) return
    const chatIdMap = chatIdMapOf(category)
    // With members { a: … }, an open "b" closes and an open "a" stays.
    if (!Object.hasOwn(chatIdMap, openId())) close()
    changeMembers(chatIdMap)
  }

  useBusEvents({
    onUpdateConditions({ id, chatIdMap }) {
      // Without an id the members go to whichever list is shown.
      if (!id || id === conditions.value?.id) changeMembers(chatIdMap)
    },
    onMayUpdate,
    // The reverse of close: it leads back from elsewhere and leaves a user who is already here
    // alone.
    switchBtmTab: () => isHere() || showList(),
    onSortResult({ outArr, force }) {
      // Without force, or when the result lacks the shown group, nothing happens.
      const category = force && outArr.find(({ id }) => id === conditions.value?.id)
      if (category) onMayUpdate(category)
    },
  })

  const list = computed(() => presets.get(digestType.value) ?? FsGroupAndChat)
  return { list, conditions, onSwitchDigest }
}
