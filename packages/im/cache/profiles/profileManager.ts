import { fieldsOf, readFields } from '#common/json'
import { logger } from '#common/logger'
import { overtaking } from '#common/overtaking'
import type { Callbacks, KWIMChat } from '#im/client'
import type { Profile } from '#im/client/profileManager'
import { KWIMCache } from '../cache'
import { currentSession, inSession } from '../session'
import { persist } from '../persist'
import type { DigestType, Peer } from '../types'
import { type Conversation, type Setting, changePeer, muteNotifications, refile } from './settings'

interface Request {
  to: string
  type?: DigestType
}

type Change = Request & {
  success?: (peer: Peer | undefined, request: Request) => void
  error?: Callbacks['error']
}

/** By the names under which the service and the local table know them. Muting comes first: it empties the fold. */
const tables = { muteItems: 'mute', stickItems: 'stick', groupAssistantItems: 'groupAssistant' } as const
type Table = keyof typeof tables
const tableNames = Object.keys(tables) as Table[]

/** Another service keeps the settings of the digital assistants. */
const isInProfile = (type: DigestType) => type !== 'digitalAiAssistantDigest'

type Operation =
  | 'mute'
  | 'cancelMute'
  | 'stick'
  | 'cancelStick'
  | 'setGroupAssistant'
  | 'cancelGroupAssistant'

/** By setting and conversation, which of the user's changes the service has agreed to last, or told of. */
const agreed = new Map<string, number>()
let asked = 0

/** The service tells all devices of a change before it answers: what it has told since an answer was due is newer. */
const tell = (setting: Setting, id: string) => void agreed.set(`${setting} ${id}`, ++asked)

/** Says with the answer to a change whether no newer one of the same setting has been answered before. */
function inTurn(setting: Setting, id: string): () => boolean {
  const [key, turn] = [`${setting} ${id}`, ++asked]
  return () => {
    const isNewest = turn > (agreed.get(key) ?? 0)
    if (isNewest) agreed.set(key, turn)
    return isNewest
  }
}

/**
 * Changes a setting for all devices of the user, and here once the service has agreed. A late answer leaves a newer
 * choice as it is.
 */
const changing =
  (name: Operation, setting: Setting, value: boolean) =>
  ({ to, type, success, error }: Change): void => {
    if (!to || (name === 'stick' && !type)) return error?.()
    const request = { to, type } as Parameters<KWIMChat['mute']>[0]
    const isNewest = inTurn(setting, to)
    KWIMCache.chat[name]({
      ...request,
      success: inSession(() => {
        const profiles = KWIMCache.getProfileManager()
        const chosen = isNewest() ? value : profiles.has(setting, to)
        const peer = profiles.change(setting, { id: to, type }, chosen)
        success?.(peer, { to, type })
      }),
      error,
    })
  }

/** Which conversations are muted, on top of the list or in the group assistant. */
export class ProfileManager {
  private readonly settings: Record<Setting, Map<string, DigestType>> = {
    mute: new Map(),
    stick: new Map(),
    groupAssistant: new Map(),
  }
  private isLoaded = false
  /** What was set, on any device, while the service was asked. */
  private readonly changes = overtaking()
  /** The stored tables are changed one after the other. */
  private storing: Promise<unknown> = Promise.resolve()

  readonly mute = changing('mute', 'mute', true)
  readonly cancelMute = changing('cancelMute', 'mute', false)
  readonly stick = changing('stick', 'stick', true)
  readonly cancelStick = changing('cancelStick', 'stick', false)
  readonly setGroupAssistant = changing('setGroupAssistant', 'groupAssistant', true)
  readonly cancelGroupAssistant = changing('cancelGroupAssistant', 'groupAssistant', false)

  getProfile({ success, error }: Callbacks<void>): void {
    const isCurrent = currentSession()
    persist('getProfile', KWIMCache.chat.getProfile, {
      watch: this.changes.watch(),
      success: profile => {
        void this.saveProfileCache(profile)
        for (const name of tableNames) this.replace(tables[name], profile[name])
        this.beginCounting()
        const { todoNodisturb } = profile.profile ?? {}
        const mute = Boolean(todoNodisturb) && todoNodisturb !== 'false'
        const todos = { id: KWIMCache.getConfig().TODO_CONFIG.id, type: 'todo', strong: true }
        if (profile.profile) KWIMCache.getDigestManager().updateCache({ ...todos, mute })
        success?.()
      },
      error: async err => {
        await this.readProfileCache()
        if (!isCurrent()) return
        this.beginCounting()
        logger.error({ message: 'profile 接口调用失败', extra: { err } })
        error?.(err)
      },
    })
  }

  /** What is unread can be counted from now on. */
  beginCounting(): void {
    this.isLoaded = true
    KWIMCache.getDigestManager().getUnreadNum()
  }

  /** Whatever another device has changed meanwhile changes here. */
  private replace(setting: Setting, conversations: Profile[Table] = {}): void {
    for (const [id, type] of this.settings[setting]) {
      if (isInProfile(type) && !Object.hasOwn(conversations, id)) this.apply(setting, { id, type }, false)
    }
    for (const conversation of Object.values(conversations)) this.apply(setting, conversation, true)
  }

  /** Whether it is known what is muted. */
  getMuteInfo(): boolean {
    return this.isLoaded || this.settings.mute.size > 0
  }

  has(setting: Setting, id: string): boolean {
    return this.settings[setting].has(id)
  }

  isMute(id: string): boolean {
    return this.has('mute', id)
  }

  isStick(id: string): boolean {
    return this.has('stick', id)
  }

  getStickIds(): string[] {
    return [...this.settings.stick.keys()]
  }

  isGroupAssistant(id: string): boolean {
    return this.has('groupAssistant', id)
  }

  setMuteCache({ isMute, ...conversation }: Conversation & { isMute: boolean }): Peer | undefined {
    tell('mute', conversation.id)
    return this.change('mute', conversation, isMute)
  }

  setStickCache({ isStick, ...conversation }: Conversation & { isStick: boolean }): Peer | undefined {
    tell('stick', conversation.id)
    return this.change('stick', conversation, isStick)
  }

  setGroupAssistantCache({
    isGroupAssistant,
    ...conversation
  }: Conversation & { isGroupAssistant: boolean }): Peer | undefined {
    tell('groupAssistant', conversation.id)
    return this.change('groupAssistant', conversation, isGroupAssistant)
  }

  /** Takes over what the user has just set, here or on another device. */
  change(setting: Setting, conversation: Partial<Conversation>, value: boolean): Peer | undefined {
    if (conversation.type && isInProfile(conversation.type)) this.changes.note(setting)
    return this.apply(setting, conversation, value)
  }

  /** To-dos are muted like a conversation. */
  muteTodos(mute: boolean): void {
    this.changes.note('mute')
    KWIMCache.getDigestManager().updateCache({ id: KWIMCache.getConfig().TODO_CONFIG.id, mute })
  }

  /** Remembers a setting, and shows it. Gives the other side of the conversation. */
  private apply(setting: Setting, { id, type }: Partial<Conversation>, value: boolean): Peer | undefined {
    if (!id || !type || typeof value !== 'boolean') return
    if (value) this.settings[setting].set(id, type)
    else this.settings[setting].delete(id)
    const conversation = { id, type }
    const peer = changePeer(setting, conversation, value)
    if (setting !== 'mute') return (refile(conversation)?.from as Peer | undefined) ?? peer
    muteNotifications(conversation, value)
    const digests = KWIMCache.getDigestManager()
    const entry = digests.get(id)
    entry?.parent?.getUnreadNum()
    if (entry) digests.getUnreadNum()
    return peer
  }

  /** Keeps the settings for a start at which the service cannot be asked. */
  saveProfileCache(profile: Profile): Promise<void> {
    return this.store(async () => {
      for (const name of tableNames) if (profile[name]) await save(name, profile[name])
    })
  }

  /** What was set when the service was last asked. Its answer is newer. */
  async readProfileCache(): Promise<void> {
    const isCurrent = currentSession()
    const stored = await Promise.all(tableNames.map(read)).catch((err: unknown) => {
      logger.warn({ message: '读取本地置顶、免打扰信息失败', extra: { err } })
      return []
    })
    if (!isCurrent() || this.isLoaded) return
    for (const [position, table] of stored.entries()) {
      const setting = tables[tableNames[position]!]
      for (const conversation of Object.values(table))
        this.apply(setting, fieldsOf(conversation) as Partial<Conversation>, true)
    }
  }

  changeMuteCache(conversation: Conversation, add: boolean): Promise<void> {
    return this.changeTable('muteItems', conversation, add)
  }

  changeStickCache(conversation: Conversation, add: boolean): Promise<void> {
    return this.changeTable('stickItems', conversation, add)
  }

  changeGroupAssistantCache(conversation: Conversation, add: boolean): Promise<void> {
    return this.changeTable('groupAssistantItems', conversation, add)
  }

  private async changeTable(name: Table, conversation: Conversation, add: boolean): Promise<void> {
    const { id } = conversation
    if (!id) return
    return this.store(async () => {
      const { [id]: _, ...others } = await read(name)
      await save(name, add ? { ...others, [id]: conversation } : others)
    })
  }

  private store(work: () => Promise<void>): Promise<void> {
    const stored = this.storing.then(work).catch((err: unknown) => {
      logger.error({ message: 'profileManager 置顶、免打扰信息保存失败', extra: { err } })
    })
    this.storing = stored
    return stored
  }

  destory(): void {
    for (const conversations of Object.values(this.settings)) conversations.clear()
    this.isLoaded = false
  }
}

const save = (keyword: Table, conversations: object) =>
  KWIMCache.database.manager.saveCache({ keyword, value: JSON.stringify(conversations) })

const read = async (keyword: Table) => readFields(await KWIMCache.database.manager.readCache({ keyword }))
