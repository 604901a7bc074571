import { CHAT_TYPE, type ChatType } from './constants'
import { imService } from './requests/imService'
import { operation, silence } from './requests/operation'
import type { KWIMChat } from './types'

/** Muted, on top of the list, or folded into the group assistant. */
type Handle = 'mute' | 'stick' | 'groupassistant'

interface Conversation {
  /** The conversation's id. */
  to: string
  type?: ChatType
}

type ConversationTable = Record<string, { id: string; type: ChatType }>

const listNames = ['muteItems', 'stickItems', 'groupAssistantItems'] as const

interface WireProfile extends Partial<Record<(typeof listNames)[number], string[]>> {
  userId?: string
  [field: string]: unknown
}

/** How the user has set up the conversations, by their ids. */
export interface Profile extends Partial<Record<(typeof listNames)[number], ConversationTable>> {
  userId?: string
  /** The settings that are about no conversation. */
  profile?: Record<string, unknown>
  [field: string]: unknown
}

/** The settings of single conversations that the service keeps for all devices of the user. */
export function createProfileManager(chat: KWIMChat) {
  const { http, own, withToken } = imService(chat)
  const jidUtil = chat.getJIDUtil()

  const post = (path: string, { to, type }: Conversation) =>
    http.post(path, { bareJID: jidUtil.buildConversationJID(to, type) }, withToken())

  const set = (handle: Handle) =>
    operation(
      (options: Conversation) =>
        options.to &&
        post(own`profile/${handle}`, options).then(() => ({ id: options.to, type: options.type })),
    )

  const clear = (handle: Handle, conversation: Conversation) =>
    post(own`profile/remove/${handle}`, conversation).then(() => ({
      id: conversation.to,
      type: conversation.type,
    }))

  const leaveAssistant = ({ to, type }: Conversation) =>
    clear('groupassistant', { to, type: CHAT_TYPE.GROUP_CHAT }).then(({ id }) => ({ id, type }))

  /** A group that is heard again has no place in the group assistant, either. */
  async function unmute(conversation: Conversation) {
    const { to, type } = conversation
    const cleared = await clear('mute', conversation)
    if (type !== CHAT_TYPE.GROUP_CHAT) return cleared
    await leaveAssistant(conversation)
    return { to, type }
  }

  const table = (addresses: string[]): ConversationTable =>
    Object.fromEntries(
      addresses.map(address => {
        const id = jidUtil.getID(address) ?? ''
        return [id, { id, type: jidUtil.getChatTypeByJid(address) }]
      }),
    )

  function readProfile(answer: WireProfile | undefined): Profile | typeof silence {
    if (!answer || !['userId', ...listNames].some(name => answer[name])) return silence
    const tables = listNames.map(name => {
      const addresses = answer[name]
      return [name, Array.isArray(addresses) ? table(addresses) : undefined]
    })
    return { ...answer, userId: jidUtil.getID(answer.userId) ?? undefined, ...Object.fromEntries(tables) }
  }

  return {
    getProfile: operation(() =>
      http.get<WireProfile | undefined>(own`profile`, withToken()).then(readProfile),
    ),
    mute: set('mute'),
    stick: set('stick'),
    setGroupAssistant: set('groupassistant'),
    cancelMute: operation((options: Conversation) => options.to && unmute(options)),
    cancelStick: operation((options: Conversation) => options.to && clear('stick', options)),
    cancelGroupAssistant: operation((options: Conversation) => options.to && leaveAssistant(options)),
    removeGroupAssistant: operation(
      ({ id, type }: { id: string; type?: ChatType }) => id && leaveAssistant({ to: id, type }),
    ),
  }
}

export type ProfileManager = ReturnType<typeof createProfileManager>
