import { CHAT_TYPE, type ChatType } from './constants'
import { JSJaCJID, JSJaCJIDInvalidException } from './jid'
import { isStringAndNotEmpty } from './valueChecks'

/** What addresses are built from. The values are read at each call, since a login changes them. */
export interface AddressBook {
  /** The application suffix of every node: ".app.enterprise". */
  appkey(): string
  /** The domain of all addresses; groups and public accounts have their own below it. */
  domain(): string
  /** The signed-in user's address, empty before the login. */
  ownBareJID(): string
}

/** Ids are what the client works with, nodes and addresses (JIDs) what goes over the wire. */
export class KWIMJIDUtil {
  constructor(private readonly book: AddressBook) {}

  /** The address without its device, which stays only for the user's own. */
  getBareJID(address: JSJaCJID | string | { jid: JSJaCJID }): string {
    const jid = addressOf(address)
    const bare = jid.getBareJID()
    return bare === this.book.ownBareJID() ? jid.toString() : bare
  }

  /** The id in an address or node. */
  getID(address: unknown): string | null {
    if (!isStringAndNotEmpty(address)) return null
    const node = address.split('@', 1)[0]!
    const suffix = this.book.appkey()
    const end = suffix ? node.indexOf(suffix) : -1
    return end > 0 ? node.slice(0, end) : node
  }

  /** The node of an id, node or address. Fails for what cannot be an id. */
  getNode(value: string | number): string
  getNode(value: string | number | null | undefined): string | undefined
  getNode(value: string | number | null | undefined): string | undefined {
    if (!value) return
    const text = String(value)
    if (!text.trim()) throw new Error(`"${text}" Can't be Number Or Empty!`)
    if (text.startsWith('@')) throw new Error(`"${text}" Can't start with  "@"!`)
    const node = text.split('@', 1)[0]!
    if (node.startsWith('.')) throw new Error(`"${text}" Can't start with "."!`)
    return node.split('.', 1)[0]! + this.book.appkey()
  }

  getResource(address: unknown): string | null {
    return after(address, '/')
  }

  getDomain(address: unknown): string | null {
    return after(address, '@')
  }

  buildUserJID(node: string, resource?: string): string
  buildUserJID(node: unknown, resource?: string): string | null
  buildUserJID(node: unknown, resource?: string): string | null {
    const jid = this.build(node, this.book.domain())
    return jid && jid !== node && resource ? `${jid}/${resource}` : jid
  }

  /** The address of a group, or of a member inside it. */
  buildChatGroupJID(node: string, member?: string): string
  buildChatGroupJID(node: unknown, member?: string): string | null
  buildChatGroupJID(node: unknown, member?: string): string | null {
    const jid = this.build(node, `conference.${this.book.domain()}`)
    return jid && member ? `${jid}/${this.getNode(member)}` : jid
  }

  buildPubAccountJID(node: string): string
  buildPubAccountJID(node: unknown): string | null
  buildPubAccountJID(node: unknown): string | null {
    return this.build(node, `pubaccount.${this.book.domain()}`)
  }

  /** The address of an account that lives in the members' domain. */
  buildAnotherPubAccountJID(id: string): string
  buildAnotherPubAccountJID(id: unknown): string | null
  buildAnotherPubAccountJID(id: unknown): string | null {
    return this.build(id, this.book.domain())
  }

  /** The address of a member, group or account, by its id, node or address. */
  buildConversationJID(id: string | number, type?: ChatType): string {
    const node = this.getNode(id)
    if (type === CHAT_TYPE.GROUP_CHAT) return this.buildChatGroupJID(node)
    return type === CHAT_TYPE.PUB_ACCOUNT ? this.buildPubAccountJID(node) : this.buildUserJID(node)
  }

  getChatTypeByJid(address: string): ChatType
  getChatTypeByJid(address: string | null | undefined): ChatType | undefined
  getChatTypeByJid(address: string | null | undefined): ChatType | undefined {
    if (!address) return
    const domain = this.getDomain(address) ?? ''
    if (domain.includes(`conference.${this.book.domain()}`)) return CHAT_TYPE.GROUP_CHAT
    if (domain.includes(`pubaccount.${this.book.domain()}`)) return CHAT_TYPE.PUB_ACCOUNT
    return CHAT_TYPE.CHAT
  }

  /** What has a domain already stays as it is. */
  private build(node: unknown, domain: string): string | null {
    if (!isStringAndNotEmpty(node)) return null
    return node.includes('@') ? node : `${node}@${domain}`
  }
}

function addressOf(value: JSJaCJID | string | { jid: JSJaCJID }): JSJaCJID {
  if (value instanceof JSJaCJID) return value
  if (value && typeof value === 'string') return new JSJaCJID(value)
  const jid = (value as { jid?: unknown } | null)?.jid
  if (jid instanceof JSJaCJID) return jid
  throw new JSJaCJIDInvalidException(`invalid jid: ${String(value)}`)
}

function after(text: unknown, mark: string): string | null {
  if (!isStringAndNotEmpty(text)) return null
  const position = text.indexOf(mark)
  return position < 0 ? null : text.slice(position + 1)
}
