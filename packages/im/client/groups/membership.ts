import { COLLECT_TYPE } from '../constants'
import { OPCODE, type Opcode } from '../opcode'
import { packetOperation } from '../requests/packetOperation'
import type { KWIMChat } from '../types'
import { isStringAndNotEmpty } from '../valueChecks'
import type { GroupRecords, WireGroup } from './records'

interface ToGroup {
  to: string
}

interface Reply extends WireGroup {
  id?: string
  to?: string
  code?: number | string
  message?: string
  type?: string
}

interface FoundGroups {
  start?: number
  total?: number
  items?: { jid: string; name?: string }[]
}

/** Who belongs to a group: these changes travel over the connection. */
export function groupMembership(chat: KWIMChat, records: GroupRecords) {
  const { idOf, addressOf, normalizeGroup, normalizeTransfer } = records

  const signed = (content: object) => ({
    id: crypto.randomUUID(),
    from: chat.getUserBareJID(),
    ...content,
  })

  /** A change of the group `to`. `fields` gives what it needs beyond that, or nothing when that is missing. */
  const change = <Options, Result>(
    kind: Opcode,
    fields: (options: Options) => object | false | '' | undefined,
    read: (reply: Reply) => Result,
    refusal?: (reply: Reply) => unknown,
  ) =>
    packetOperation(chat, {
      kind,
      content(options: Options & ToGroup) {
        const more = options.to && fields(options)
        return more && signed({ to: addressOf(options.to), ...more })
      },
      read,
      refusal,
    })

  const readEnd = ({ id, from, to }: Reply) => ({ id, from: idOf(from), to: idOf(to) })

  /** The caller reads the code itself. */
  const collect = (type: string) =>
    change(
      OPCODE.COLLECT_GROUP,
      () => ({ type }),
      ({ id, from, type: done, code, message }) => {
        const to = chat.getUserID()
        return { id, from: idOf(from), to, type: done, code, message }
      },
      () => undefined,
    )

  const join = packetOperation(chat, {
    kind: OPCODE.CHATGROUP,
    content: ({ id }: { id: string }) => isStringAndNotEmpty(id) && { to: addressOf(id, chat.getUserNode()) },
    read: (reply: Reply) => ({ ...reply, id: idOf(reply.from) }),
    refusal: ({ code, message }) => Number(code) >= 400 && { code, message },
  })

  return {
    queryChatGroup: packetOperation(chat, {
      kind: OPCODE.QUERY_CHATGROUP,
      content: ({ keyword, start = 0, size = 20 }: { keyword: string; start?: number; size?: number }) =>
        isStringAndNotEmpty(keyword) && { start, size, search: keyword },
      read({ start, total, items = [] }: FoundGroups) {
        const named = items.map(item => ({ ...item, id: idOf(item.jid), name: item.name || idOf(item.jid) }))
        return { start, total, items: named }
      },
    }),
    joinChatGroup: ({ id, success, error }: Parameters<typeof join>[0]) => join({ id, success, error }),
    createChatGroup: packetOperation(chat, {
      kind: OPCODE.CREATE_GROUP,
      content: ({ to, name, members }: { to?: string; name?: string; members: string[] }) =>
        Array.isArray(members) && signed({ to, naturalLanguageName: name, invitees: members }),
      read: normalizeGroup,
    }),
    transferChatGroup: change(
      OPCODE.TRANSFER_GROUP,
      ({ newOwner }: { newOwner: string }) => typeof newOwner === 'string' && { newOwner },
      normalizeTransfer,
    ),
    dismissChatGroup: change(OPCODE.DISMISS_GROUP, () => ({}), readEnd),
    inviteGroupMember: change(
      OPCODE.INVITE_GROUP_MEMBER,
      ({ members }: { members: string[] }) => members?.length > 0 && { invitees: members },
      normalizeGroup,
    ),
    modifyChatGroupInfo: change(
      OPCODE.MODIFY_GROUP_INFO,
      ({ name }: { name: string }) => name && { naturalLanguageName: name },
      normalizeGroup,
    ),
    kickGroupMember: change(
      OPCODE.KICK_GROUP_MEMBER,
      ({ member }: { member: string }) => member && { member },
      normalizeGroup,
    ),
    exitChatGroup: change(OPCODE.EXIT_GROUP, () => ({}), readEnd),
    collectGroup: collect(COLLECT_TYPE.ADD),
    removeCollectGroup: collect(COLLECT_TYPE.REMOVE),
  }
}
