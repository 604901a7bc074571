import { SCENE_PC_DIGEST_AI_BATCH } from '#common/assistantPage'
import { type Fields, fieldsOf, isRecord, textOf } from '#common/json'
import { errorEntry } from '../chat/sendQuestion'
import { asOnDesktop, isScene, jxEnv } from '../environment'
import { tellHost } from '../facade/host'
import { mobileClient } from '../mobile/client'
import { askMobileClient } from '../mobile/host'
import { __shared } from '../shared'
import { useMsgList } from '../store/messages'

/** The mobile client answers at once; the page then hears of the messages as from a panel. */
async function gatherOnPhone(verb: string, order: Fields, isFirstEnter = false) {
  const { type, data } = await askMobileClient(`${jxEnv.scene}/${verb}`, order)
  if (!type || !isRecord(data)) {
    // a list of conversations offers to ask again by itself
    if (!isFirstEnter || !isScene(SCENE_PC_DIGEST_AI_BATCH)) useMsgList().addMsg(errorEntry())
    return
  }
  window.postMessage({ type: asOnDesktop(textOf(type)), data: { ...data, isFirstEnter } }, '*')
}

/** A panel sends the first messages by itself. */
export function askForFirst() {
  if (!mobileClient()) return
  const isBatch = isScene(SCENE_PC_DIGEST_AI_BATCH)
  void gatherOnPhone(isBatch ? 'unread' : 'loaded', isBatch ? { id: jxEnv.id } : {}, true)
}

/** Has the client around the page gather messages, whose summary is a new question. */
export function askPanel(verb: 'unread' | 'today') {
  if (!useMsgList().mayGoOn()) return
  const isBatch = isScene(SCENE_PC_DIGEST_AI_BATCH)
  const { id } = isBatch ? fieldsOf(__shared.digestData?.baseInfo?.msgGroupInfo) : {}
  if (mobileClient()) return void gatherOnPhone(verb, isBatch ? { id } : {})
  if (!isBatch) return tellHost(verb)
  // the page hears itself: `ignore` tells that this is no answer
  tellHost(verb, { id, ignore: true, ...(verb === 'today' && { isAll: true }) })
}
