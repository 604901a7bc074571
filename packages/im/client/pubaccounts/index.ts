import { PRESENCE_TYPE, TYPE } from '../constants'
import { OPCODE } from '../opcode'
import { type PacketCallbacks, packetOperation } from '../requests/packetOperation'
import type { KWIMChat } from '../types'
import { isStringAndNotEmpty } from '../valueChecks'
import { type PubAccount, accountRecords } from './records'

export type { PubAccount } from './records'

const NS_PUBACCOUNT = 'jabber:iq:pubaccount'

interface AccountList {
  items?: Omit<PubAccount, 'id'>[]
}

interface FoundAccounts extends AccountList {
  start?: number
  total?: number
}

interface SubscriptionReply {
  from?: string
  to?: string
  [field: string]: unknown
}

const ignore = () => {}

export function createPubAccountManager(chat: KWIMChat) {
  const jidUtil = chat.getJIDUtil()
  const idOf = (address: unknown) => jidUtil.getID(address) ?? ''
  const addressOf = (id: string) => jidUtil.buildPubAccountJID(jidUtil.getNode(id))
  const withId = (account: Omit<PubAccount, 'id'>): PubAccount => ({ ...account, id: idOf(account.jid) })

  chat.setBackhander({
    monitor: {
      pubaccountMonitor() {
        chat.getConnection().registerHandler<AccountList>(OPCODE.PUBACCOUNT_LIST.KEY, ({ items }) => {
          if (items?.length) chat.onPubaccountUpdate(items.map(withId))
        })
      },
    },
    initCallback: {
      pubaccount({ onPubaccountUpdate = ignore }) {
        Object.assign(chat, { onPubaccountUpdate })
      },
    },
  })

  const readFollowed = packetOperation(chat, {
    kind: OPCODE.PUBACCOUNT_LIST,
    content: () => ({ type: TYPE.GET, ns: NS_PUBACCOUNT, to: chat.getConfig().DOMAIN.PUBACCOUNT }),
    read: ({ items = [] }: AccountList) => JSON.stringify(items.map(withId)),
  })

  return {
    ...accountRecords(chat),
    /** The accounts that the user follows, as JSON text. */
    getPubAccount: (options: PacketCallbacks<string> = {}) => readFollowed(options),
    addPubaccount: packetOperation(chat, {
      kind: OPCODE.PRESENCE,
      content: ({ id }: { id: string }) =>
        isStringAndNotEmpty(id) && { type: PRESENCE_TYPE.SUBSCRIBE, to: addressOf(id) },
      read: (reply: SubscriptionReply) => ({ ...reply, from: idOf(reply.from), to: idOf(reply.to) }),
    }),
    removePubaccount: packetOperation(chat, {
      kind: OPCODE.PRESENCE,
      content: ({ id }: { id: string }) =>
        isStringAndNotEmpty(id) && {
          id: crypto.randomUUID(),
          type: PRESENCE_TYPE.UNSUBSCRIBE,
          to: addressOf(id),
        },
      read: (reply: SubscriptionReply) => ({
        ...reply,
        from: idOf(reply.from),
        to: idOf(reply.to) || chat.getUserID(),
      }),
    }),
    queryPubaccount: packetOperation(chat, {
      kind: OPCODE.QUERY_PUBACCOUNT,
      content: ({ keyword, start = 0, size = 20 }: { keyword: string; start?: number; size?: number }) =>
        isStringAndNotEmpty(keyword) && { start, size, fields: ['Accountname', 'Name'], search: keyword },
      read({ start, total, items = [] }: FoundAccounts) {
        const found = items.map(({ jid, name, type }) => ({
          id: idOf(jid),
          name: isStringAndNotEmpty(name) ? name : idOf(jid),
          type,
        }))
        return { start, total, items: found }
      },
    }),
  }
}

export type PubAccountManager = ReturnType<typeof createPubAccountManager>
