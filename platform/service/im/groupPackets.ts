import { OPCODE } from '#im/client/opcode'
import { type Fields, listOfTexts } from '../http/call'
import { Refusal } from '../http/reply'
import type { GroupActions } from './groupActions'
import type { GroupRecords } from './groupRecords'
import type { Device } from './hub'
import type { Messenger } from './messenger'
import type { PacketHandlers } from './packets'

const text = (value: unknown): string => (typeof value === 'string' ? value : '')

/** The group requests that arrive over the connection. Each is answered with its id. */
export function groupPackets(
  messenger: Messenger,
  actions: GroupActions,
  records: GroupRecords,
): PacketHandlers {
  const { addresses, groups, hub } = messenger
  const handlers: PacketHandlers = new Map()

  function answer(
    { SEND, RECV }: { SEND: number; RECV: number },
    run: (device: Device, packet: Fields, id: string) => object,
  ) {
    handlers.set(SEND, (device, packet) => {
      const from = text(packet.to)
      const reply = { id: packet.id, from, to: device.jid }
      try {
        hub.send(device, RECV, { ...reply, ...run(device, packet, addresses.id(from)) })
      } catch (error) {
        if (!(error instanceof Refusal)) throw error
        hub.send(device, RECV, { ...reply, code: error.code, message: error.message })
      }
    })
  }

  const members = (value: unknown) => listOfTexts(value).map(addresses.id)

  answer(OPCODE.CREATE_GROUP, ({ member }, packet) => {
    const name = text(packet.naturalLanguageName) || '群聊'
    const created = records.group(actions.create({ name, owner: member, members: members(packet.invitees) }))
    return { ...created, from: created.jid }
  })
  answer(OPCODE.INVITE_GROUP_MEMBER, ({ member }, packet, id) =>
    records.group(actions.invite(id, member, members(packet.invitees))),
  )
  answer(OPCODE.MODIFY_GROUP_INFO, ({ member }, packet, id) =>
    records.group(actions.describe(id, member, { name: text(packet.naturalLanguageName) })),
  )
  answer(OPCODE.KICK_GROUP_MEMBER, ({ member }, packet, id) =>
    records.group(actions.kick(id, member, [addresses.id(text(packet.member))])),
  )
  answer(OPCODE.TRANSFER_GROUP, ({ member }, packet, id) => {
    const { members: memberItems, ...group } = records.group(
      actions.transfer(id, member, addresses.id(text(packet.newOwner))),
    )
    return { ...group, memberItems }
  })
  answer(OPCODE.EXIT_GROUP, ({ member }, _, id) => {
    actions.leave(id, member)
    return {}
  })
  answer(OPCODE.DISMISS_GROUP, ({ member }, _, id) => {
    actions.dissolve(id, member)
    return {}
  })
  answer(OPCODE.COLLECT_GROUP, (_, packet) => ({ type: packet.type }))
  answer(OPCODE.CHATGROUP, ({ member }, _, id) => {
    const group = groups.get(id)
    if (!group?.settings.public) throw new Refusal(40301, '该群不允许加入')
    actions.invite(id, group.owner, [member])
    return {}
  })
  answer(OPCODE.QUERY_CHATGROUP, (_, packet) => {
    const found = groups.search(text(packet.search))
    const start = Number(packet.start) || 0
    const items = found
      .slice(start, start + (Number(packet.size) || 20))
      .map(group => ({ jid: addresses.group(group.id), name: group.name }))
    return { start, total: found.length, items }
  })
  return handlers
}
