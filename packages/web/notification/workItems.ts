/*
 * Passes each change of a to-do on to its listeners: the page hears it through $eventbus, the
 * desktop widget through sendMsgToWidge, and a new to-do also raises a notification. Some changes
 * go to one side only. The handlers keep no state of their own; what they send comes from the push
 * or from the digest cache.
 */
import { TodoWidgetMessage } from '#common/constants'
import { $eventbus } from '#common/eventbus'
import { fieldsOf } from '#common/json'
import { KWIMCache, type PageCallbacks } from '#im/cache'
import { sendMsgToWidge } from '#common/mainWindow'
import type { createNotices } from './notices'

const { TODO_ADD, TODO_DELETE, TODO_DONE, TODO_READ, TODO_IGNORE_CANCEL, TODO_REFRESH, TODO_COUNT_REPLY } =
  TodoWidgetMessage

/** What the to-do centre, its widget on the desktop and the notifications hear. */
export const workItemEvents = ({
  initNotification,
}: Pick<ReturnType<typeof createNotices>, 'initNotification'>) =>
  ({
    onTodoAdded(todo, { attributes: data }) {
      $eventbus.$emit('onTodoUpdate', data)
      // The push may come without a to-do; page and widget are still told, only the notification
      // is left out.
      if (todo) void initNotification(todo)
      return sendMsgToWidge({ type: TODO_ADD, data })
    },
    onTodoDeleted({ attributes: data }) {
      // The page gets just the detail data, the widget the whole attributes.
      $eventbus.$emit('todoCountChange', data.detailData, 'TODO_DELETE')
      return sendMsgToWidge({ type: TODO_DELETE, data })
    },
    onTodoCancel(data) {
      $eventbus.$emit('onTodoCancel', data)
      return sendMsgToWidge({ type: TODO_IGNORE_CANCEL, data })
    },
    onTodoDigestLoaded() {
      const entry = KWIMCache.getDigestManager().getTodoDigest()
      // Not every digest entry has a count, hence the check; without one the widget gets undefined
      // rather than 0.
      const todoCount = entry && 'todoCount' in entry ? entry.todoCount : undefined
      void sendMsgToWidge({ type: TODO_COUNT_REPLY, data: { todoCount } })
    },
    onAllTodosIgnored() {
      $eventbus.$emit('onAllTodosIgnored')
      void sendMsgToWidge({ type: TODO_REFRESH })
    },
    onTodoRead: (_todo, { attributes: data }) => sendMsgToWidge({ type: TODO_READ, data }),
    onTodoDone(todo, push) {
      $eventbus.$emit('onTodoDone', todo, push)
      const { detailData, todoCount } = push.attributes
      // Without a to-do the push has to name it: detailData with primaryId 42 gives id 42.
      const id = todo?.id ?? fieldsOf(detailData).primaryId
      return sendMsgToWidge({ type: TODO_DONE, data: { id, todoCount } })
    },

    notifyStateChange: attributes => $eventbus.$emit('notifyStateChange', attributes),
    alarmStateChange: attributes => $eventbus.$emit('notifyStateChange', attributes),
    onKorvaneNotice(entry, push) {
      $eventbus.$emit('getOfflineMessage', entry, push)
      $eventbus.$emit('cleanLocalData', push)
    },
  }) satisfies PageCallbacks
