import { shallowRef } from 'vue'
import { newestRequest } from '#common/newestRequest'
import { decodeEntities } from '#common/text'
import { isError, serviceApi } from '#http'
import { insist } from '#http/insist'
import type { OwnnessInfo } from '#http/workStatus'
import { stateless, statusToChoose } from './statusCards'

/** The service keeps some signs as character references. */
const readable = (status: OwnnessInfo): OwnnessInfo => ({
  ...status,
  description: decodeEntities(status.description),
  autoReplies: status.autoReplies?.map(reply => ({ ...reply, message: decodeEntities(reply.message) })),
})

/** The statuses that the member can choose from, and the one that is marked. */
export function useStatusList(marked: (status: OwnnessInfo) => void) {
  const statuses = shallowRef<OwnnessInfo[]>([])
  const chosen = shallowRef<OwnnessInfo>()
  const loading = newestRequest()

  /** Without statuses the mark stays where it is. */
  async function init(hint?: string | number) {
    const isWanted = loading.begin()
    const reply = await insist(serviceApi.workStatus.getWorkStatusList)
    if (!isWanted()) return
    const before = statuses.value
    statuses.value = isError(reply) || !Array.isArray(reply) ? [] : reply.map(readable)
    if (!statuses.value.length) return
    chosen.value = statusToChoose(statuses.value, hint, before) ?? stateless
    marked(chosen.value)
  }

  return { statuses, chosen, init }
}
