import { fieldsOf, textOf } from '#common/json'
import type { FullResponse } from '#http'
import type { QueuedTransfer, UploadAddress } from './transferQueue'

/** Larger files go to the storage in parts of this size. */
export const chunkSize = 5 * 1024 * 1024

/**
 * When an address stops working. The service says it by its own clock, so what counts is how long that is from its
 * answer on.
 */
export function getUrlValidTime(url: string, serverDate: string | undefined, now: number): number {
  const expires = URL.canParse(url) ? Number(new URL(url).searchParams.get('Expires') ?? NaN) : NaN
  if (Number.isNaN(expires)) return Infinity
  const answeredAt = Date.parse(serverDate ?? '') || now
  return now + (expires * 1000 - answeredAt)
}

type TaskReply = FullResponse<{ data?: { cacheId: string; ciphertext: string } }>

/** Takes over which way the service wants the file to go. */
export function mergeDirectConfig(task: QueuedTransfer, { headers, data }: TaskReply, now: number) {
  const { cacheId, ciphertext } = data.data ?? {}
  const ways = fieldsOf(JSON.parse(ciphertext ?? '{}'))
  const withTime = (address: UploadAddress): UploadAddress => ({
    ...address,
    urlValidTime: getUrlValidTime(address.url, headers.date, now),
  })
  task.cacheId = cacheId
  delete task.chunks
  if (Array.isArray(ways.chunks)) {
    task.chunks = (ways.chunks as UploadAddress[]).map(withTime)
    task.uploadId = textOf(ways.uploadId)
  } else if (ways.type === 'FS') {
    task.bindInfo.directBucket = false
  } else {
    const { url, method, headers: given, urlValidTime } = withTime(ways as unknown as UploadAddress)
    Object.assign(task, { url, method, headers: given, urlValidTime })
  }
}
