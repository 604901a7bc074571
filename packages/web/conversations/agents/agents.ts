import { assistantIdOf, staffIdOf } from '#common/ids'
import type { CommonAgent } from '#http/commonAgents'
import { KWIMCache } from '#im/cache'
import type { IMDigest } from '#im/cache/digests/digest'
import { follow } from '#web/base'

/** An AI agent in a list. */
export interface Agent {
  /** Its conversation, by which all screens know it. */
  staffId: string
  digitalCode: string
  name?: string
  avatar?: string
  /** The service keeps it at the top. */
  isFirst: boolean
}

export const agentOf = ({ staffId, digitalCode, name, avatar, isFirst }: CommonAgent): Agent => ({
  staffId: assistantIdOf(staffId),
  digitalCode,
  name,
  avatar,
  isFirst: Boolean(isFirst),
})

/** What was said last, as long as somebody has said something. */
export function conversationOf({ staffId }: Agent): IMDigest | undefined {
  const digests = KWIMCache.getDigestManager()
  // one that is not there yet comes into the list
  const entry = digests.getConversation(staffId) ?? follow(digests).getConversation(staffId)
  return entry && follow(entry)
}

export const peerOf = (agent: Agent) =>
  follow(conversationOf(agent)?.from) as { name?: string; stick?: boolean } | undefined

export const nameOf = (agent: Agent): string => agent.name || peerOf(agent)?.name || ''

/** Those whose name has the text, in capitals or not. */
export function filterAgents(agents: readonly Agent[], keyword: string): readonly Agent[] {
  const text = keyword.toLowerCase()
  return text ? agents.filter(agent => nameOf(agent).toLowerCase().includes(text)) : agents
}

/** As conversations are: pinned ones first, then by their last message. Nobody has talked to the others yet. */
export function byConversation(agents: readonly Agent[]): Agent[] {
  const rank = (agent: Agent) => {
    const entry = conversationOf(agent)
    if (!entry) return [2, 0] as const
    return [peerOf(agent)?.stick ? 0 : 1, -entry.dateline] as const
  }
  return agents
    .map(agent => ({ agent, rank: rank(agent) }))
    .toSorted((one, other) => one.rank[0] - other.rank[0] || one.rank[1] - other.rank[1])
    .map(({ agent }) => agent)
}

/** Some of the agents were put into another order: they change among the places that they had. */
export function reorder(agents: readonly Agent[], ids: readonly string[]): Agent[] {
  const known = new Map(agents.map(agent => [agent.staffId, agent]))
  const moved = ids.flatMap(id => known.get(id) ?? [])
  const places = new Set(moved)
  let next = 0
  return agents.map(agent => (places.has(agent) ? moved[next++]! : agent))
}

export const idsOf = (agents: readonly { staffId: string }[]) =>
  agents.map(({ staffId }) => staffIdOf(staffId)).join()

/** Whether the list of the service is another one, the fixed agents last. */
export function isOtherList(
  agents: readonly Agent[],
  fixed: readonly Agent[],
  given: readonly CommonAgent[],
) {
  const inOrder = [...given.filter(({ isFirst }) => !isFirst), ...given.filter(({ isFirst }) => isFirst)]
  return idsOf([...agents, ...fixed]) !== idsOf(inOrder)
}
