import { type Fields, recordsOf, textOf } from '#common/json'
import { KWIMCache } from '../../cache'
import { type PushHandler, type PushHandlers, hasAttributes, textsIn } from './handler'

const messages = () => KWIMCache.getMessageManager()
const page = () => KWIMCache.callbacks

const remove =
  (kind: 'delete' | 'processed'): PushHandler =>
  ({ attributes }) => {
    const idList = textsIn(attributes.idList)
    if (!idList.length) return
    for (const id of idList) messages().removeLaterEvents(id)
    page().onLaterMesaage?.(kind, { idList })
  }

const add = ({ id, messageId }: Fields) =>
  messages().updateLaterEvents({ id: textOf(id), messageId: textOf(messageId) })

/** The list of messages to handle later has changed on another device, or here. */
export const laterPushes: PushHandlers = {
  'EC_LINK:POST_MESSAGE:ADD'(push) {
    if (!hasAttributes(push)) return
    add(push.attributes)
    const message = messages().getLaterMessageInfo(push.attributes)
    if (message) page().onLaterMesaage?.('add', { message })
  },
  'EC_LINK:POST_MESSAGE:DELETE': remove('delete'),
  'EC_LINK:POST_MESSAGE:PROCESSED': remove('processed'),
  'EC_LINK:POST_MESSAGE:RELOAD'() {
    messages().getLaterMessageIds()
    page().onLaterMesaage?.('reload')
  },
  'EC_LINK:POST_MESSAGE:INIT'({ attributes }) {
    recordsOf(attributes.groupPostMessageList).forEach(add)
  },
}
