import type { DigestBatchData, DigestMessage } from '#common/hostedPages'
import { digestText } from './digestText'

export interface CodedMember {
  name?: string
  photo?: string
  /** Of the member himself. */
  id: string
}

/** The language model knows members by letters alone. */
export interface CodedDigestData extends DigestBatchData {
  groupMessages: Record<string, { messages: DigestMessage[] }>
  /** Those of a single conversation. */
  messages?: DigestMessage[]
  /** By letters. */
  rosters: Record<string, CodedMember>
  /** By id. */
  oldRosters: DigestBatchData['rosters']
  type: string
}

/** 0 is "A", 25 "Z", 26 "AA". */
export const memberCode = (index: number): string =>
  (index < 26 ? '' : memberCode(Math.floor(index / 26) - 1)) + String.fromCharCode(65 + (index % 26))

/** Puts letters in the place of everybody who writes or is mentioned. */
export function encodeDigestMembers(
  data: DigestBatchData & { messages?: DigestMessage[] },
  type: string,
): CodedDigestData {
  const oldRosters = data.rosters ?? {}
  const codes = new Map<string, string>()
  const rosters: Record<string, CodedMember> = {}

  function codeOf(id: string, known?: DigestBatchData['rosters'][string]) {
    const found = codes.get(id)
    if (found) return found
    const code = memberCode(codes.size)
    codes.set(id, code)
    rosters[code] = { ...(known ?? { name: digestText('用户<%=id%>', { id: id.slice(-2) }), photo: '' }), id }
    return code
  }
  for (const [id, member] of Object.entries(oldRosters)) codeOf(id, member)

  // of two with the same name the first one counts
  const codesByName = new Map(
    Object.entries(rosters)
      .map(([code, { name }]) => [name, code] as const)
      .reverse(),
  )

  /** A mention ends with a white space. */
  const codeMentions = (text: string) =>
    text.replace(/@([^\s@]+)\s/g, (mention, name: string) => {
      const code = codesByName.get(name)
      return code ? ` @#${code} ` : mention
    })

  const encoded = (message: DigestMessage): DigestMessage => ({
    ...message,
    senderId: codeOf(message.senderId),
    ...(message.atUser && { atUser: message.atUser.map(id => id && codeOf(id)) }),
    content: typeof message.content === 'string' ? codeMentions(message.content) : message.content,
  })

  const { messages } = data
  const given = messages?.length ? { id: { messages } } : (data.groupMessages ?? {})
  const groupMessages = Object.fromEntries(
    Object.entries(given).map(([id, group]) => [id, { messages: group.messages.map(encoded) }]),
  )
  return {
    ...data,
    groupMessages,
    messages: messages?.length ? groupMessages.id?.messages : undefined,
    rosters,
    oldRosters,
    type,
  }
}
