import { numberIn } from '#common/json'
import { isError, serviceApi } from '#http'
import type { Pull } from '#http/incrementCaches'
import { KWIMCache } from '#im/cache'
import type { NotificationRoom } from '#im/database'
import { DBManager } from '#im/database'
import { answered } from '../todo/answered'

/** Stores which notifications of an account have changed since the last time. Nothing comes of a failed request. */
export async function notifyIncrease({
  userId,
  notifyType,
  room,
  isWanted,
}: Pull & { notifyType: 'NOTIFY' | 'ALARM'; room: NotificationRoom }) {
  const keyword = `${room}_UpdateTs`
  const ts = numberIn(await DBManager.manager.readCache({ keyword })) ?? 0
  const withLaterChanges = KWIMCache.getNotifyManager().changes.begin()
  const ask = () => serviceApi.notifyCenter.notifyIncrease({ userId, notifyType, ts })
  const reply = await (isWanted ? answered(`同步通知增量${room}`, ask, isWanted) : ask())
  if (isError(reply) || !reply.result) return
  const { nextTs } = reply.result
  const given = (reply.result.data ?? []).map(record => ({ ...record, room }))
  const data = given.map(withLaterChanges)
  const isStored = !data.length || (await DBManager.notify.insertNotify(data))
  // what could not be stored comes again
  if (isStored) await DBManager.manager.saveTime({ keyword, since: ts, time: numberIn(nextTs) ?? 0 })
  return { ...reply.result, data: given.map(withLaterChanges) }
}
