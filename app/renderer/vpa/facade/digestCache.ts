import { debounceCall } from '#common/calls'
import { copyOf, fieldsOf, numberIn, recordsOf, textOf } from '#common/json'
import { keptRecords } from '#common/keptRecords'
import { jxEnv } from '../environment'
import { __shared } from '../shared'
import type { AnswerItem } from '../types'
import { removeData } from '../util/values'

/** A conversation of the day, by the category that it sums up. */
export interface KeptDigest {
  id: string
  msgSlice: AnswerItem[]
  historyDigest: unknown
  sessionScope: unknown
}

export const isSameDay = (time: number) => new Date(time).toDateString() === new Date().toDateString()

/** Tells whose the record is, without being of use to anybody who reads it. */
async function ownerMark() {
  const bytes = new TextEncoder().encode(jxEnv.vltAccessToken ?? '')
  const digest = new Uint8Array(await crypto.subtle.digest('SHA-256', bytes))
  return Array.from(digest, byte => byte.toString(16).padStart(2, '0')).join('')
}

/** A day's messages are too many for the pages' storage, which takes five million characters of them all. */
const place = ['summary', '', 'today'] as const

/** What this user has had summed up today. Nothing for a record of yesterday or of somebody else. */
async function readKept() {
  const kept = fieldsOf(await keptRecords.get(...place))
  const timestamp = numberIn(kept.timestamp) ?? 0
  const owner = await ownerMark()
  if (!timestamp || !isSameDay(timestamp) || kept.owner !== owner) return { owner }
  return { owner, timestamp, msgData: recordsOf(kept.msgData) as unknown as KeptDigest[] }
}

/** What stands from earlier today. What is of no use any more goes. */
export async function restoreDigest(): Promise<KeptDigest | undefined> {
  const { msgData } = await readKept()
  if (!msgData) void keptRecords.remove(...place)
  // earlier versions have filled the storage with it
  removeData('digestData')
  return msgData?.find(({ id }) => id === textOf(jxEnv.id))
}

/** The answer has the messages, so the question can do without. */
function withoutMessages(item: AnswerItem): AnswerItem {
  if (item.data.modelID !== 'AICard/ISay') return item
  const data = { ...fieldsOf(item.data.data), groupMessages: undefined, messages: undefined }
  return { ...item, data: { ...item.data, data } }
}

export async function saveDigestData() {
  const { msgList = [], historyDigest = '', sessionScope = '' } = __shared.digestData ?? {}
  const msgSlice = msgList.filter(({ data }) => !data.isAwaited).map(withoutMessages)
  const own: KeptDigest = copyOf({ id: textOf(jxEnv.id), msgSlice, historyDigest, sessionScope })
  const { owner, timestamp = Date.now(), msgData = [] } = await readKept()
  const others = msgData.filter(({ id }) => id !== own.id)
  await keptRecords.put(...place, { timestamp, owner, msgData: [...others, own] })
}

export const debounceSaveData = debounceCall(() => void saveDigestData(), 1000)
