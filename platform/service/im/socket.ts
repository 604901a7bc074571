import type { Server } from 'node:http'
import type { DeploymentSettings } from '#constant/deploymentSettings'
import type { ChatType } from '#im/client/constants'
import { OPCODE } from '#im/client/opcode'
import { type RawData, type WebSocket, WebSocketServer } from 'ws'
import type { Sessions } from '../account/sessions'
import { isRecognition, recognize } from '../speech/recognition'
import { type Fields, isFields, listOfTexts } from '../http/call'
import { Refusal } from '../http/reply'
import type { Device } from './hub'
import type { Messenger } from './messenger'
import type { PacketHandlers } from './packets'
import { isReading, readAloud } from '../speech/readAloud'
import { speak, speechPath } from '../speech/speech'
import { reportFigures, reportReading } from './readStatistics'

const messageTypes = new Map<number, ChatType>([
  [OPCODE.USER_MESSAGE.SEND, 'chat'],
  [OPCODE.CHATGROUP_MESSAGE.SEND, 'groupchat'],
  [OPCODE.PUBACCOUNT_MESSAGE.SEND, 'pubaccount'],
])

const text = (value: unknown): string =>
  typeof value === 'string' || typeof value === 'number' ? String(value) : ''

const contentText = (value: unknown): string =>
  typeof value === 'string' ? value : JSON.stringify(value ?? '')

/** The IM connections of the members' devices, and those at which texts are read aloud. */
export function serveSockets(
  server: Server,
  messenger: Messenger,
  sessions: Sessions,
  handlers: PacketHandlers,
  { speech }: Pick<DeploymentSettings, 'speech'>,
  welcome: (device: Device) => void,
): WebSocketServer {
  const { addresses, chats, hub } = messenger

  function login(socket: WebSocket, packet: Fields): Device | undefined {
    const member = addresses.id(text(packet.usr))
    const name = text(packet.br) || 'web'
    if (!member || String(sessions.imMember(text(packet.atk))) !== member) {
      hub.end({ member, socket }, OPCODE.AUTH.SEND, { code: 401 })
      return
    }
    for (const other of hub.of(member)) if (other.name === name) hub.kick(other, 409)
    const device = { member, name, jid: addresses.user(member, name), socket }
    hub.join(device)
    hub.send(device, OPCODE.AUTH.SEND, { code: 200, jid: device.jid })
    welcome(device)
    return device
  }

  function takeMessage(device: Device, type: ChatType, packet: Fields) {
    const id = text(packet.id)
    try {
      const outgoing = {
        id,
        type,
        // who writes is known from the login, whatever the packet says
        from: device.member,
        to: addresses.id(text(packet.to)),
        contentType: Number(packet.contentType) || 2,
        content: contentText(packet.content),
        statRead: Number(packet.statRead) || 0,
        mentioned: listOfTexts(packet.statMem),
        visibles: listOfTexts(packet.visibles),
      }
      const stored = messenger.post(outgoing, device, message =>
        hub.send(device, OPCODE.RECEIPTS.SEND, {
          id,
          state: 1,
          sessionVersion: message.version,
          dateline: message.ts,
          from: packet.to,
          to: device.jid,
        }),
      )
      if (type === 'groupchat')
        reportFigures(messenger, chats.open(type, outgoing.to, device.member), stored, device.member)
    } catch (error) {
      if (!(error instanceof Refusal)) throw error
      hub.send(device, OPCODE.RECEIPTS.SEND, { id, code: error.code })
    }
  }

  function takeReceipt(device: Device, packet: Fields) {
    const address = text(packet.to)
    const type = addresses.typeOf(address)
    const peer = addresses.id(address)
    if (type === 'groupchat' && !messenger.groups.memberOf(peer, device.member)) return
    const chat = chats.open(type, peer, device.member)
    const { id, state, dateline } = packet
    const sessionVersion = Number(packet.sessionVersion) || 0
    const before = chats.read(chat, device.member, sessionVersion)
    if (before === undefined) return
    const receipt = { id, state, sessionVersion, dateline, from: addresses.user(device.member) }
    const conversation = messenger.addressOf(chat, device.member)
    hub.tell(device.member, OPCODE.RECEIPTS.SEND, { ...receipt, to: conversation }, device)
    if (type === 'chat' && peer !== device.member) {
      hub.tell(peer, OPCODE.RECEIPTS.SEND, { ...receipt, to: addresses.user(peer) })
    }
    if (type === 'groupchat') reportReading(messenger, chat, device.member, before, sessionVersion)
  }

  function handle(device: Device, opcode: number, body: unknown) {
    if (opcode === OPCODE.PING.SEND) return hub.send(device, OPCODE.PING.SEND)
    const packet = isFields(body) ? body : {}
    const type = messageTypes.get(opcode)
    if (type) return takeMessage(device, type, packet)
    if (opcode === OPCODE.RECEIPTS.SEND) return takeReceipt(device, packet)
    handlers.get(opcode)?.(device, packet)
  }

  const sockets = new WebSocketServer({
    server,
    maxPayload: 32 * 1024 * 1024,
    handleProtocols: protocols => (protocols.has('xmpp') ? 'xmpp' : false),
  })
  sockets.on('connection', (socket, request) => {
    const { url = '' } = request
    if (url.startsWith(speechPath)) return speak(socket, url, speech)
    if (isRecognition(request)) return recognize(socket, request)
    if (isReading(request)) return readAloud(socket, request)
    let device: Device | undefined
    let member = ''
    socket.on('message', (data: RawData, isBinary) => {
      if (!isBinary) return
      const bytes = Array.isArray(data) ? Buffer.concat(data) : Buffer.from(data as ArrayBuffer)
      hub.receive(socket, member, bytes, (opcode, body) => {
        if (device) handle(device, opcode, body)
        else if (opcode === OPCODE.AUTH.SEND && isFields(body)) {
          device = login(socket, body)
          member = device?.member ?? ''
        }
      })
    })
    socket.on('error', () => socket.terminate())
    socket.on('close', () => device && hub.leave(device))
  })
  return sockets
}
