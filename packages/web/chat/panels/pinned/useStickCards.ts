/*
 * Keeps the cards on top of the open group's chat, newest first: its announcement and those of its
 * applications. A change of group empties the list, reads back the stored folding and closing, and
 * loads anew; the list comes first, then each card's content is filled into that card. Bus events
 * reload the list after a pause or bring a closed announcement back. It must be called within a
 * scope, with which its watchers, timer and request end.
 */
import { computed, onScopeDispose, ref, shallowReactive, shallowRef, watch } from 'vue'
import { $eventbus } from '#common/eventbus'
import { logger } from '#common/logger'
import { newestRequest } from '#common/newestRequest'
import { storageKeyStarts } from '#common/storage'
import { untilAnswered } from '#http/untilAnswered'
import { isError, serviceApi } from '#http'
import type { StickCard, StickCardContent } from '#http/group'
import type { IMGroup } from '#im/cache/groups/group'
import type { Callbacks } from '#im/client'
import { follow, useBusEvents } from '#web/base'
import { currentOf } from '../announcements/changes'
import { closeAnnouncement, isAnnouncementClosed, reopenAnnouncement } from './closedAnnouncements'
import { keptPerGroup } from './keptPerGroup'

export interface AppCard extends StickCard, StickCardContent {
  state: 'loading' | 'failed' | 'done'
}

/**
 * True means unfolded, whatever the key's name suggests; a group without a value starts folded.
 */
const unfolded = keptPerGroup<boolean>(storageKeyStarts.cardsFolded)

/** Several changes of the cards in a row are one. */
const untilSettled = 700

const askForCards = ({ group, success, error }: { group: IMGroup } & Callbacks<AppCard[]>) =>
  void serviceApi.group
    .getGroupStickCardList({ groupId: group.getGid(), qzId: group.getSpaceId() })
    .then(reply => {
      const params = { groupId: group.getGid() }
      if (isError(reply)) {
        logger.error({ message: '获取置顶卡片列表失败', extra: { res: reply, params } })
        return error?.(reply)
      }
      // Compared as text, so that 51 and '51' are the same group.
      if (String(reply.groupId) !== group.getGid()) return
      // The list is held in a `shallowRef`, which does not notice changes within a card. Each card
      // is therefore reactive itself, or its content would arrive unseen.
      success?.((reply.cardList ?? []).map(card => shallowReactive({ ...card, state: 'loading' as const })))
    })

/** What stands on top of a group's chat: its announcement, and what its applications have put there. */
export function useStickCards(openGroup: () => IMGroup) {
  const apps = shallowRef<AppCard[]>([])
  const expand = ref(false)
  const isClosed = ref(false)
  /** Whoever has moved on to another group, or has asked anew, wants no answer. */
  const request = newestRequest(() => openGroup().id)
  onScopeDispose(request.drop)

  const announcement = computed(() => {
    const found = currentOf(follow(openGroup()))
    return found?.showTop && !isClosed.value ? found : undefined
  })
  const cards = computed(() => {
    const own = announcement.value
    // The announcement goes by the group's id and has no `app`, which tells it from the others.
    // Without a time it counts as 0 and sorts last.
    const all = [
      ...(own ? [{ id: openGroup().id, createTime: own.ts ?? 0, app: undefined }] : []),
      ...apps.value.map(app => ({ id: app.id, createTime: app.createTime, app })),
    ]
    // The sort is stable: at equal times the announcement stays ahead.
    return all.toSorted((one, other) => other.createTime - one.createTime)
  })

  async function loadContent(card: AppCard) {
    if (!card.callBackUrl) return
    card.state = 'loading'
    const reply = await serviceApi.group.getStickCardInfo({
      url: card.callBackUrl,
      qzId: openGroup().getSpaceId(),
    })
    // Written into the card already in the list, so that the list need not be replaced and keeps
    // its order.
    if (!isError(reply)) return void Object.assign(card, reply, { state: 'done' })
    card.state = 'failed'
    logger.error({ message: '获取置顶卡片信息失败', extra: { res: reply, url: card.callBackUrl } })
  }

  function load() {
    const group = openGroup()
    // Before the check below, so that moving to a group that is no company's also makes the
    // previous group's answer unwanted.
    const isWanted = request.begin()
    if (!group.isCompanyGroup()) return
    const success = (found: AppCard[]) => {
      if (!isWanted()) return
      apps.value = found
      // Not awaited: the cards load side by side, and one that fails holds up no other.
      for (const card of found) void loadContent(card)
    }
    untilAnswered(askForCards, { group, success }, { event: `groupCards${group.id}`, isWanted })
  }

  function setExpanded(isExpanded: boolean) {
    expand.value = isExpanded
    unfolded.set(openGroup().id, isExpanded)
  }

  watch(
    () => openGroup().id,
    id => {
      // Emptied at once, or the previous group's cards would stand here until the answer comes.
      apps.value = []
      expand.value = unfolded.get(id) ?? false
      isClosed.value = isAnnouncementClosed(openGroup())
      load()
    },
    { immediate: true },
  )

  let reload: ReturnType<typeof setTimeout> | undefined
  // Otherwise a waiting reload would still run after the view is gone.
  onScopeDispose(() => clearTimeout(reload))
  function loadSoon() {
    // Each change starts the wait anew: with changes at 0 and 300 ms the cards load once, at 1000.
    clearTimeout(reload)
    reload = setTimeout(load, untilSettled)
  }

  const appCount = computed(() => apps.value.length)
  // Follows the count, so that a reload bringing as many cards as before emits nothing. The
  // announcement is not counted.
  watch(appCount, count => $eventbus.$emit('onStickCardCountChange', count))

  useBusEvents({
    // For whoever was not yet listening when the count last changed.
    onGetCount: ({ cb }) => cb(appCount.value),
    onUpdateStickCard: loadSoon,
    onGroupStickCardUpdate: gid => void (String(gid) === openGroup().getGid() && loadSoon()),
    /** The announcement is another one, or has been pinned or taken down. */
    onCloseGroupAnnouncement(isDown, groupId) {
      const group = openGroup()
      if (groupId !== group.id) return
      // Comes before the check of `cards` below, which then counts an announcement that had been
      // closed.
      isClosed.value = false
      reopenAnnouncement(group)
      // Taken down while other cards remain, it leaves the folding as the user had it.
      if (!isDown || !cards.value.length) setExpanded(true)
    },
  })

  return {
    cards,
    expand,
    loadContent,
    fold: () => setExpanded(!expand.value),
    closeAnnouncement() {
      closeAnnouncement(openGroup())
      isClosed.value = true
      // With nothing left to fold, the strip is set to unfolded, so that the next card is seen at
      // once.
      if (!cards.value.length) setExpanded(true)
    },
  }
}
