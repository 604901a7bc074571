import { $eventbus } from '#common/eventbus'
import { textOf } from '#common/json'
import { pageActions } from '#common/pageActions'
import type { TwoFactorAuthResult } from '#common/records'
import type { CacheOptions } from '#im/cache'
import { attempt } from '#common/attempt'
import { conversationEvents } from './conversations'
import { messageEvents } from './messages'
import { createNotices } from '#web/notification/notices'
import { reminderEvents } from '#web/notification/reminders'
import { servicePushes } from './servicePushes'
import { type Surroundings, focusQuestion } from '#web/notification/surroundings'
import { urgentEvents } from '#web/notification/urgentMessages'
import { workItemEvents } from '#web/notification/workItems'

type Callback = (...values: unknown[]) => unknown

/** The cache has done its part when it calls. What fails in the page is logged and does not reach it. */
const guarded = (callbacks: CacheOptions): CacheOptions =>
  Object.fromEntries(
    Object.entries(callbacks).map(([name, run]) => [
      name,
      (...values: unknown[]) => void attempt(`处理消息事件 ${name} `, () => (run as Callback)(...values)),
    ]),
  )

/**
 * What the page does when messages, pushes and loaded records reach the cache: most of it becomes an event of the
 * page's bus, to which the screens listen. Loss of the connection is the session's.
 */
export function dataCallbacks(surroundings: Surroundings): CacheOptions {
  const isFocused = focusQuestion(surroundings.ask)
  const notices = createNotices(surroundings, isFocused)
  return guarded({
    ...conversationEvents(surroundings),
    ...messageEvents(surroundings, isFocused, notices),
    ...urgentEvents(surroundings, isFocused, notices),
    ...workItemEvents(notices),
    ...reminderEvents,
    ...servicePushes(surroundings),
    onAskForFriend: notices.onAskForFriend,
    onTwoFactorAuthResult: ({ action, reqId }) =>
      $eventbus.$emit('onTwoFactorAuthResult', {
        action: action as TwoFactorAuthResult['action'],
        reqId: textOf(reqId),
      }),
    onMeetingResponseAction: push => pageActions.handleMeetingDesktopMessage(push),
  })
}
