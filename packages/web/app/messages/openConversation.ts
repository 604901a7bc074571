import { nextTick, onMounted, onScopeDispose, shallowRef, watch } from 'vue'
import {
  NavigationFailureType,
  type RouteLocationNormalized,
  isNavigationFailure,
  onBeforeRouteLeave,
  useRouter,
} from 'vue-router'
import { $eventbus } from '#common/eventbus'
import { KWIMCache } from '#im/cache'
import { CHAT_TYPE } from '#im/client'
import { pageQuery } from '#web/base'
import { conversationChosen } from '#web/chat/composer/focusTurn'
import { type ConversationPlace, conversationRoute, isInMessages, noPlace, placeOf } from '#web/shared/place'
import { noteOpening } from './opening'

const chats: string[] = [CHAT_TYPE.CHAT, CHAT_TYPE.GROUP_CHAT]

/** The open conversation, which the address names. It stays open while the user visits other sections. */
export function useOpenConversation(loadPane: (to: ConversationPlace) => Promise<void>) {
  const router = useRouter()
  const place = shallowRef(noPlace)
  /** Open when the user last went to another section. */
  let left: ConversationPlace | undefined

  async function switchTo(to: ConversationPlace) {
    const { id, type, status, query } = to
    const digests = KWIMCache.getDigestManager()
    if (chats.includes(type)) digests.getConversation(id)?.resetUrgentVersion(0)
    digests.currentId = id
    if (id !== noPlace.id) noteOpening()
    place.value = to
    conversationChosen()
    // the pane for this kind of conversation may have to be loaded and drawn first
    await loadPane(to)
    await nextTick()
    if (place.value !== to) return
    $eventbus.$emit('switchMsgWin', { id, type, status, query: { ...query } })
    const { position } = query
    if (position) $eventbus.$emit('updateDigestList', { ...position, stick: true, cache: true })
  }

  /** Coming back without a conversation in the address, the user finds the one that was open. */
  function enter(to: ConversationPlace) {
    if (!left || to.id !== noPlace.id) return switchTo(to)
    const { id, type } = left
    if (KWIMCache.getDigestManager().get(id)) {
      return router.replace(conversationRoute(left, pageQuery({ position: { id, type } })))
    }
    // removed meanwhile
    if (place.value.id !== noPlace.id) return switchTo(to)
  }

  function follow(to: RouteLocationNormalized, from?: RouteLocationNormalized) {
    if (!isInMessages(to)) return
    void (from && isInMessages(from) ? switchTo : enter)(placeOf(to))
  }

  onMounted(() => follow(router.currentRoute.value))
  watch(router.currentRoute, follow)
  /** Chosen once more, a message comes into view again. */
  function chooseAgain(to: ConversationPlace) {
    if (to.query.messageId) void switchTo(to)
    else $eventbus.$emit('writeOn')
  }
  onScopeDispose(
    router.afterEach((to, _from, failure) => {
      const isSame = isNavigationFailure(failure, NavigationFailureType.duplicated)
      if (isSame && isInMessages(to)) chooseAgain(placeOf(to))
    }),
  )
  onBeforeRouteLeave((_, from) => {
    $eventbus.$emit('saveScrollPosition')
    left = placeOf(from)
  })

  return place
}
