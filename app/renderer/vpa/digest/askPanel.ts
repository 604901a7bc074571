import { SCENE_PC_DIGEST_AI_BATCH } from '#common/assistantPage'
import { fieldsOf } from '#common/json'
import { isScene } from '../environment'
import { tellHost } from '../facade/host'
import { __shared } from '../shared'
import { useMsgList } from '../store/messages'

/** Has the panel gather messages, whose summary is a new question. */
export function askPanel(verb: 'unread' | 'today') {
  if (!useMsgList().mayGoOn()) return
  if (!isScene(SCENE_PC_DIGEST_AI_BATCH)) return tellHost(verb)
  const { id } = fieldsOf(__shared.digestData?.baseInfo?.msgGroupInfo)
  // the page hears itself: `ignore` tells that this is no answer
  tellHost(verb, { id, ignore: true, ...(verb === 'today' && { isAll: true }) })
}
