import { debounceCall } from '#common/calls'
import { fieldsOf, numberIn, recordsOf, textOf } from '#common/json'
import { jxEnv } from '../environment'
import { __shared } from '../shared'
import type { AnswerItem } from '../types'
import { getData, setData } from '../util/values'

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

/** What this user has had summed up today. Nothing for a record of yesterday or of somebody else. */
async function readKept() {
  const kept = fieldsOf(getData('digestData'))
  const timestamp = numberIn(kept.timestamp) ?? 0
  const owner = await ownerMark()
  if (!timestamp || !isSameDay(timestamp) || kept.owner !== owner) return { owner }
  return { owner, timestamp, msgData: recordsOf(kept.msgData) as unknown as KeptDigest[] }
}

/** What stands from earlier today. What is of no use any more goes. */
export async function restoreDigest(): Promise<KeptDigest | undefined> {
  const { msgData } = await readKept()
  if (!msgData) setData('digestData', '')
  return msgData?.find(({ id }) => id === textOf(jxEnv.id))
}

export async function saveDigestData() {
  const { msgList = [], historyDigest = '', sessionScope = '' } = __shared.digestData ?? {}
  const own: KeptDigest = { id: textOf(jxEnv.id), msgSlice: msgList, historyDigest, sessionScope }
  const { owner, timestamp = Date.now(), msgData = [] } = await readKept()
  const others = msgData.filter(({ id }) => id !== own.id)
  setData('digestData', { timestamp, owner, msgData: [...others, own] })
}

export const debounceSaveData = debounceCall(() => void saveDigestData(), 1000)
