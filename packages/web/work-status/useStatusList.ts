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
  /** The member has pressed it since the list was asked for. */
  let isPressed = false

  /** Without statuses the mark stays where it is. */
  async function init(hint?: string | number) {
    const isWanted = loading.begin()
    isPressed = false
    const reply = await insist(serviceApi.workStatus.getWorkStatusList)
    if (!isWanted()) return
    const before = statuses.value
    statuses.value = isError(reply) || !Array.isArray(reply) ? [] : reply.map(readable)
    if (!statuses.value.length) return
    const pressed = isPressed && [stateless, ...statuses.value].find(({ id }) => id === chosen.value?.id)
    chosen.value = pressed || (statusToChoose(statuses.value, hint, before) ?? stateless)
    if (!pressed) marked(chosen.value)
  }

  function choose(status: OwnnessInfo) {
    chosen.value = status
    isPressed = true
  }

  return { statuses, chosen, init, choose }
}
