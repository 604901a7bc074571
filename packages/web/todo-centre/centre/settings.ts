import { readFields } from '#common/json'
import { isError, serviceApi } from '#http'
import { answered } from '../todo/answered'
import type { CentreSettings } from './types'

/**
 * The user's own settings of to-dos and notices; nothing when the service could not say them. As long as they are
 * wanted, a service that is away is asked again.
 */
export async function readCentreSettings(isWanted?: () => boolean): Promise<CentreSettings | undefined> {
  const ask = () => serviceApi.todoCenter.getSettingInfo()
  const reply = await (isWanted ? answered('读取消息中心设置', ask, isWanted) : ask())
  if (isError(reply) || reply.flag !== 0) return
  return readFields(reply.result?.content)
}

async function write(change: CentreSettings): Promise<boolean> {
  const known = await readCentreSettings()
  if (!known) return false
  const reply = await serviceApi.todoCenter.configSettingInfo({ ...known, ...change })
  return !isError(reply) && reply.flag === 0
}

let last: Promise<unknown> = Promise.resolve()

/**
 * Changes one of them. The service keeps the record that it is sent, so all the others must be known, also what the
 * change before has written: without them nothing is written. Says whether it was.
 */
export function changeCentreSettings(change: CentreSettings): Promise<boolean> {
  const written = last.then(() => write(change))
  last = written.catch(() => {})
  return written
}
