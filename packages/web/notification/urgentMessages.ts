/*
 * Decides how an urgent message reaches the user: as an event for the page, as a card, as a
 * notification, or as several of these. The choice depends on whether the window has the focus and
 * which conversation is open. Cards are built by pageActions.urgentMsgHandle, which gets showAnew
 * or close as the callback for its result.
 */
import { $eventbus } from '#common/eventbus'
import { isTenantAssistant } from '#common/ids'
import { pageActions } from '#common/pageActions'
import type { StrongDialogCard, StrongDialogTarget } from '#common/strongDialog'
import { KWIMCache, type PageCallbacks } from '#im/cache'
import { attempt } from '#common/attempt'
import type { createNotices } from './notices'
import type { Surroundings } from './surroundings'

const close = (cards: StrongDialogTarget[]) =>
  void attempt('关闭加急提醒', () => pageActions.closeStrongDialogs(cards))

/** Cards that are there already come again, with what is new. */
const showAnew = (dialogs: StrongDialogCard[]) =>
  void attempt('展示加急提醒', async () => {
    // Awaited, so that the old cards are gone before the same ones are shown again.
    await pageActions.closeStrongDialogs(dialogs)
    await pageActions.showStrongDialogs({ dialogs })
  })

/** Others urge the user to read a message. */
export const urgentEvents = (
  { openConversation }: Surroundings,
  isFocused: () => Promise<boolean>,
  { initNotification }: Pick<ReturnType<typeof createNotices>, 'initNotification'>,
) =>
  ({
    async urgentMsgHandle({ type, message, updateList }) {
      const oppositeId = 'oppositeId' in message ? String(message.oppositeId) : ''
      const digests = KWIMCache.getDigestManager()
      const isSeen = await isFocused()
      // With the window focused and conversation 7 open, a message from 7 only raises this event;
      // one from 9 also gets a card. Without focus there is a card but no event.
      if (isSeen) $eventbus.$emit('onBedingMsg', { oppositeId })
      // the last conversation stays the current one while the user is in another section
      if (!isSeen || openConversation()?.id !== oppositeId) {
        void attempt('生成加急提醒', () => pageActions.urgentMsgHandle({ type, message, callback: showAnew }))
      }
      // Read after the focus answer, so this is the conversation's newest message by then, not
      // necessarily the urgent one.
      const newest = digests.get(oppositeId)?.message
      if (!isSeen && newest) void initNotification(newest, true)
      if (updateList) $eventbus.$emit('onUrgentChange')
    },

    onUrgentBedingMsg(urgent) {
      const roomId = urgent.oppositeId
      // Passes on only what belongs to a tenant assistant whose conversation is open at this
      // moment.
      if (!isTenantAssistant(roomId) || openConversation()?.id !== roomId) return
      $eventbus.$emit('onUrgentBedingMsg', {
        event: 'onSecretaryUrgentBedingMsg',
        data: { roomId, ...urgent },
      })
    },

    onUrgentLoaded: () => pageActions.urgentMsgHandle({ type: 'localBeding', callback: showAnew }),
    onUrgentBedingRead: ({ type, packetIds }) =>
      pageActions.urgentMsgHandle({ type, packetIds, callback: close }),
  }) satisfies PageCallbacks
