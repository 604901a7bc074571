/*
 * Holds which tab above the conversations is open, and keeps that fitting when tabs, groups or
 * conversations change. Switches made here go through switchTab, which sets the active id, scrolls
 * to the tab and tells the host through choose. Events on the bus lead there too, or back to the
 * first tab when the open one no longer fits. A change to a group is stored first and announced
 * after.
 */
import { nextTick, onActivated, shallowRef } from 'vue'
import { DigestFilter } from '#common/constants'
import { $eventbus } from '#common/eventbus'
import { lang } from '#common/language'
import { logger } from '#common/logger'
import type { ConversationCategory } from '#common/records'
import { reportNavUsage } from '#common/reportNavUsage'
import { Toast, useBusEvents } from '#web/base'
import {
  isCustom,
  isPreset,
  knownCategories,
  useShownCategories,
} from '#web/shared/categories/storedCategories'
import { loadTabLists } from '../../list/tabLists'
import { changeGroup } from '../categories'

/** What the host is told of a chosen tab: of the client's own filters the id alone. */
export type ChosenTab = [
  id: string,
  chatIdMap?: Record<string, string>,
  name?: string,
  code?: string | number,
]

/**
 * Tabs without a name here, such as the user's own groups, are switched without a usage report.
 */
const usageNames: Record<string, string> = {
  [DigestFilter.ALL]: 'digestTopAll',
  [DigestFilter.AT_ME]: 'digestTopAtMe',
  [DigestFilter.CHAT]: 'digestTopChat',
  [DigestFilter.UNREAD]: 'digestTopUnread',
  [DigestFilter.LATER]: 'digestTopLaterProcess',
  [DigestFilter.FOLLOW]: 'digestTopFollow',
  [DigestFilter.SUBSCRIPTION]: 'digestTopSubscription',
}

/** Id → kind of the conversations in a group. */
export const chatIdMapOf = ({ chatList = [] }: Pick<ConversationCategory, 'chatList'>) =>
  Object.fromEntries(chatList.map(chat => [chat.businessId, chat.businessType]))

const tabOf = (category: ConversationCategory): ChosenTab =>
  isPreset(category) ? [category.id] : [category.id, chatIdMapOf(category), category.name, category.code]

/** The tabs above the conversations, and which of them is open. */
export function useTabs(choose: (tab: ChosenTab) => void) {
  const tabs = useShownCategories()
  const activeTab = shallowRef<string>(DigestFilter.ALL)

  // With 'nearest' a tab already in sight does not move, and an id without an element in the page
  // does nothing.
  const showTab = (id: string, behavior: ScrollBehavior = 'smooth') =>
    document.getElementById(`${id}_menu`)?.scrollIntoView({ behavior, block: 'nearest', inline: 'nearest' })
  // back from another page, the strip stands at its beginning
  onActivated(() => showTab(activeTab.value, 'instant'))

  /** The list of a hidden tab shows, too; no tab is marked then. */
  function switchTab(id: string) {
    activeTab.value = id
    showTab(id)
    // The known categories include hidden ones. Without them a hidden group would reach the host
    // as a bare id, lacking its members.
    const category = [...tabs.value, ...knownCategories()].find(one => one.id === id)
    choose(category ? tabOf(category) : [id])
    if (usageNames[id]) reportNavUsage(`korvane_im_${usageNames[id]}`)
    // For a hidden tab this is -1.
    const index = tabs.value.findIndex(tab => tab.id === id)
    logger.info({ message: '切换摘要分组', extra: { id, index } })
  }

  /** Whether a conversation that opens from elsewhere can be seen in the open list. */
  function isListed(id: string, type?: string) {
    if (activeTab.value === DigestFilter.ALL) return true
    if (activeTab.value === DigestFilter.CHAT) return type === 'chat'
    // Membership is known only for the user's own groups. Other tabs, such as the unread one,
    // count as not showing the conversation, and switchList then opens the first tab.
    const category = knownCategories().find(one => one.id === activeTab.value)
    return Boolean(
      category && isCustom(category) && category.chatList?.some(({ businessId }) => businessId === id),
    )
  }

  useBusEvents({
    async switchBtmTab(id, _index, openDigestGroup) {
      if (openDigestGroup && !tabs.value.some(tab => tab.id === id)) Toast(lang('未读隐藏'))
      switchTab(id)
      // From here the order matters: openGroupDigest goes out only after the lists have loaded and
      // Vue has updated the page for the new tab.
      if (!openDigestGroup) return
      await loadTabLists()
      await nextTick()
      $eventbus.$emit('openGroupDigest')
    },
    switchList(id, type) {
      if (!isListed(id, type)) switchTab(DigestFilter.ALL)
    },
    async onSortResult({ outArr, force }) {
      logger.info({ message: '更新底部分组列表', extra: { length: outArr.length + 1 } })
      // The strip gets its new elements by the next tick, and showTab looks for one of them in the
      // page.
      await nextTick()
      // The open tab may have been hidden or removed by the new order.
      const isThere = tabs.value.some(({ id }) => id === activeTab.value)
      if (isThere) showTab(activeTab.value)
      else switchTab(DigestFilter.ALL)
      if (force) $eventbus.$emit('onChangeByNet')
    },
    onCustonSessionChange({ id, type, data, isForbidRefresh }) {
      // Without a change the group is removed from storage. Nothing comes back for an unknown id,
      // and then neither the tab nor the conditions change.
      const changed = changeGroup(id, type === 'delete' ? undefined : data)
      if (!changed) return
      // This holds for a deleted group that was not open, too.
      if (type === 'delete') switchTab(DigestFilter.ALL)
      else if (!isForbidRefresh)
        $eventbus.$emit('onUpdateConditions', { id, chatIdMap: chatIdMapOf(changed) })
    },
  })

  return { tabs, activeTab, switchTab }
}
