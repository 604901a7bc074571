/** What an id says of who or what it stands for. Members have numbers; the others begin with or hold a word. */

type Id = string | number | null | undefined

const assistantPrefix = 'ipa_'
const startsWith = (id: Id, prefix: string) => String(id ?? '').startsWith(prefix)

/** The id in a list of mentions that means all members of the group. */
export const EVERYBODY = 'im_atall'

/** An AI assistant of the tenant: a public account, and the service code of its page. */
export const isTenantAssistant = (id: Id): boolean => startsWith(id, assistantPrefix)

/** The same as a pattern of the local database. */
export const ASSISTANTS = `${assistantPrefix}*`

/** A claw: a robot, and a public account, that a member talks to like to a person. */
export const isClaw = (id: Id): boolean => startsWith(id, 'claw_')

/** A robot among the members of a group. */
export const isRobot = (id: Id): boolean => String(id ?? '').includes('robot')

/** The business service knows assistants by what follows the prefix. */
export const assistantIdOf = (staffId: string | number): string => `${assistantPrefix}${staffId}`
export const staffIdOf = (assistantId: string): string => assistantId.trimStart().replace(/^ipa_/, '')

/** Who wrote a message or caused a push. */
export const authorOf = ({ from }: { from: string | { roster: string } }): string =>
  typeof from === 'string' ? from : from.roster

/** The group or the public account that it comes from. */
export const roomOf = ({ from }: { from: string | { room: string } }): string =>
  typeof from === 'string' ? from : from.room

/** A person, of whatever company. The service and its assistants have names, and no numbers. */
export const isMember = (id: Id): boolean => /^\d+(\.|$)/.test(String(id ?? ''))

export const isOtherMember = (id: Id, userId: string | number): boolean =>
  isMember(id) && String(id) !== String(userId)

export const isFromOtherMember = (
  message: { from: string | { roster: string } },
  userId: string | number,
): boolean => isOtherMember(authorOf(message), userId)
