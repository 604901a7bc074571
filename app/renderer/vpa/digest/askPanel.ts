import { SCENE_PC_DIGEST_AI, SCENE_PC_DIGEST_AI_BATCH } from '#common/assistantPage'
import { type Fields, fieldsOf, isRecord, textOf } from '#common/json'
import { errorEntry } from '../chat/sendQuestion'
import { asOnDesktop, isScene, jxEnv } from '../environment'
import { tellHost } from '../facade/host'
import { mobileClient } from '../mobile/client'
import { askMobileClient } from '../mobile/host'
import { __shared } from '../shared'
import { useMsgList } from '../store/messages'
import type { CardRecord } from '../types'
import { scrollToBottom } from '../util/answerList'

/** The mobile client answers at once; the page then hears of the messages as from a panel. */
async function gatherOnPhone(verb: string, order: Fields, isFirstEnter = false) {
  const { type, data } = await askMobileClient(`${jxEnv.scene}/${verb}`, order)
  if (!type || !isRecord(data)) {
    // a list of conversations offers to ask again by itself
    if (isFirstEnter && isScene(SCENE_PC_DIGEST_AI_BATCH)) useMsgList().dropAwaited()
    else useMsgList().addMsg(errorEntry())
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

/** In ms. Where the panel finds no conversation any more, it says nothing. */
const patience = 60_000

/** Shows that messages are being gathered, for what was asked or for the first summary. */
export function awaitMessages(question?: CardRecord) {
  const messages = useMsgList()
  messages.awaitMessages(question)
  const awaited = messages.list.at(-1)
  setTimeout(() => {
    // they may still come, and take the place of these words, too
    if (messages.list.at(-1) === awaited) messages.addMsg({ data: { ...errorEntry().data, isAwaited: true } })
  }, patience)
}

/** Has the client around the page gather messages, whose summary is a new question. */
export function askPanel(verb: 'unread' | 'today') {
  if (!useMsgList().mayGoOn()) return
  const isBatch = isScene(SCENE_PC_DIGEST_AI_BATCH)
  const msgGroupInfo = fieldsOf(__shared.digestData?.baseInfo?.msgGroupInfo)
  const msg = `${isBatch ? SCENE_PC_DIGEST_AI_BATCH : SCENE_PC_DIGEST_AI}/${verb}`
  awaitMessages({ modelID: 'AICard/ISay', msg, data: { msgGroupInfo } })
  scrollToBottom(50)
  // the first messages, which tell the list, may still be on their way
  const id = isBatch ? msgGroupInfo.id || jxEnv.id : undefined
  if (mobileClient()) return void gatherOnPhone(verb, isBatch ? { id } : {})
  if (!isBatch) return tellHost(verb)
  // the page hears itself: `ignore` tells that this is no answer
  tellHost(verb, { id, ignore: true, ...(verb === 'today' && { isAll: true }) })
}
