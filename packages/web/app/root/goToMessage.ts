import type { Router } from 'vue-router'
import { $eventbus } from '#common/eventbus'
import type { GoToMessage } from '#common/events/frame'
import { pageQuery } from '#web/base'

/** The route's own time until the conversation is open. */
const openingTime = 100

/** Opens a conversation, or with an empty target none. Then the list scrolls to it. */
export const goToMessage =
  (router: Router) =>
  ({ id, type, stick, status, opt = {} }: GoToMessage = {}) => {
    const { sessionVersion, messageId, appMeta = {} } = opt
    void router.replace({
      name: 'IM',
      params: { id: id || '0', type: type || '0', status: status || '0' },
      query: pageQuery({ sessionVersion, messageId, time: Date.now(), appMeta }),
    })
    if (!id || !type) return
    const isScrolledTo = typeof stick === 'boolean' ? stick : true
    setTimeout(() => $eventbus.$emit('updateDigestList', { id, type, stick: isScrolledTo }), openingTime)
  }
