import type { ChatType } from '#im/client/constants'
import { KWIMJIDUtil } from '#im/client/jidUtil'

/** Ids are bare inside the service; on the wire they are nodes ("1001.zeq.drumlet") and addresses. */
export class Addresses {
  private readonly util: KWIMJIDUtil

  constructor(domain: string, appKey: string, etpKey: string) {
    this.util = new KWIMJIDUtil({
      appkey: () => `.${appKey}.${etpKey}`,
      domain: () => domain,
      ownBareJID: () => '',
    })
  }

  id = (address: string): string => this.util.getID(address) ?? ''

  node = (id: string): string => this.util.getNode(id)

  /** The address of a member, or of one of his devices. */
  user = (id: string, device?: string): string => this.util.buildUserJID(this.node(id), device)

  /** The address of a group, or of a member in it. */
  group = (id: string, member?: string): string => this.util.buildChatGroupJID(this.node(id), member)

  account = (id: string): string => this.util.buildPubAccountJID(this.node(id))

  typeOf = (address: string): ChatType => this.util.getChatTypeByJid(address) ?? 'chat'

  conversation = (type: ChatType, id: string): string => this.util.buildConversationJID(id, type)
}
