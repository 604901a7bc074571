import { KWIMCache } from '#im/cache'
import type { ReplyRobot } from '#web/message/writing/records'

/** How a member is called in a mention. */
export const mentionName = ({ roster, nickname }: { roster?: { name: string }; nickname?: string }) =>
  (roster?.name ?? '') + (nickname ? `_${nickname}` : '')

export interface Mentions {
  atuser: string[]
  /** The assistant or robot that is to answer. */
  target?: string
}

/**
 * Who is mentioned. A picked name counts only while it stands in the text. Of assistants and robots the one that stands
 * first answers; robots are told in no other way.
 */
export function mentionsIn(
  text: string,
  atUser: Readonly<Record<string, string>>,
  replyRobots: readonly ReplyRobot[] = [],
): Mentions {
  const named = Object.entries(atUser)
    .map(([id, name]) => ({ id, place: name ? text.indexOf(`@${name} `) : -1 }))
    .filter(({ place }) => place >= 0)
  const isRobot = (id: string) => replyRobots.some(({ robotUserId }) => robotUserId === id)
  const answering = named
    .filter(({ id }) => isRobot(id) || KWIMCache.getRosterManager().get(id)?.isAiAssistant)
    .toSorted((one, other) => one.place - other.place)
  return { atuser: named.map(({ id }) => id).filter(id => !isRobot(id)), target: answering[0]?.id }
}
