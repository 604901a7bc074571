import { type LanguageTable, translate } from '#common/translate'
import type { KWIMChat } from '#im/client'
import { PubAccountCache } from './accounts/pubAccountCache'
import { Changes } from './changes'
import { colorUtil } from './color'
import { type CacheConfig, createConfig } from './config'
import { type DigestCache, createDigestCache } from './digests/digestCache'
import { IMTodoDigest } from './digests/todoDigest'
import { FileCache } from './files/fileCache'
import { type GroupCache, createGroupCache } from './groups/groupCache'
import { type MessageCache, createMessageCache } from './messages/messageCache'
import { eventHandlers } from './intake/events'
import { onTransparentMessage } from './intake/pushes'
import { type NotifyCache, createNotifyCache } from './notifications/notifyCache'
import type { CacheOptions } from './pageCallbacks'
import { PageLink } from './pageLink'
import { AssistantCache } from './profiles/assistants'
import { DeviceCache } from './profiles/devices'
import { ProfileManager } from './profiles/profileManager'
import { type RosterCache, createRosterCache } from './rosters/rosterCache'
import { spellUtil } from './spelling'
import { loadModules } from './start/loadModules'
import { checkLocalCache } from './start/localCache'
import { sessionHandlers } from './start/session'
import type { CacheSurroundings } from './surroundings'
import { MsgTplCache } from './templates/msgTplCache'
import { NotifyTplCache } from './templates/notifyTplCache'
import { TodoTypeCache } from './templates/todoTypeCache'
import { type TodoCache, createTodoCache } from './todos/todoCache'

/** Everything that the page knows of messaging: the managers, and what they share. */
export class CacheRoot extends PageLink {
  readonly chat: CacheSurroundings['chat']
  readonly database: CacheSurroundings['database']
  readonly clock: CacheSurroundings['clock']
  readonly idle: CacheSurroundings['idle']
  readonly storage: CacheSurroundings['storage']
  readonly kept: CacheSurroundings['kept']
  /** What `init` was given: what the page wants to hear of. An absent callback is not called. */
  callbacks: CacheOptions = {}
  /** Ends the poll of who is online, while it runs. */
  AutoPresencesTimer?: () => void
  /** Waits for the first connection. */
  catchUp?: () => void

  private readonly changes: Changes
  private readonly config: CacheConfig
  private readonly managers

  constructor({ chat, database, clock, idle, lull, storage, kept, page, pictures }: CacheSurroundings) {
    super()
    this.chat = chat
    this.database = database
    this.clock = clock
    this.idle = idle
    this.storage = storage
    this.kept = kept
    this.changes = new Changes(clock, page, lull)
    this.config = createConfig(pictures, () => chat.getResource())
    this.managers = {
      todo: createTodoCache(clock),
      roster: createRosterCache(),
      message: createMessageCache(),
      group: createGroupCache(),
      digest: createDigestCache(),
      pubAccount: new PubAccountCache(),
      assistant: new AssistantCache(),
      device: new DeviceCache(),
      file: new FileCache(),
      notify: createNotifyCache(clock),
      notifyTpl: new NotifyTplCache(),
      todoType: new TodoTypeCache(),
      msgTpl: new MsgTplCache(clock),
      profile: new ProfileManager(),
    }
  }

  /** Says that a record has changed. Whoever changes one says so. */
  changed(record: object): void {
    this.changes.changed(record)
  }

  /** Says that a list holds something else, or in another order. */
  changedList(list: object): void {
    this.changes.changedList(list)
  }

  /** A message has come over the connection. In a flood of them the page hears of changes less often. */
  countArrival(): void {
    this.changes.arrived()
  }

  /** Whether a message is to bring this record up to date. In a flood only the first one that asks is. */
  isDue(record: object): boolean {
    return this.changes.isDue(record)
  }

  /** Does at once what a message asks for. In a flood only the last work of each name is done, a few times a second. */
  paced(name: string, work: () => void): void {
    this.changes.paced(name, work)
  }

  /** Says at once what has changed, for a page that is about to draw it. */
  tellChanges(): void {
    this.changes.tell()
  }

  getConfig(): CacheConfig {
    return this.config
  }

  getColorUtil(): typeof colorUtil {
    return colorUtil
  }

  getSpellUtil(): typeof spellUtil {
    return spellUtil
  }

  getTodoManager(): TodoCache {
    return this.managers.todo
  }

  getRosterManager(): RosterCache {
    return this.managers.roster
  }

  getMessageManager(): MessageCache {
    return this.managers.message
  }

  getGroupManager(): GroupCache {
    return this.managers.group
  }

  getDigestManager(): DigestCache {
    return this.managers.digest
  }

  getPubAccountManager(): PubAccountCache {
    return this.managers.pubAccount
  }

  getAssistantManager(): AssistantCache {
    return this.managers.assistant
  }

  getDevicerManager(): DeviceCache {
    return this.managers.device
  }

  getFileManager(): FileCache {
    return this.managers.file
  }

  getNotifyManager(): NotifyCache {
    return this.managers.notify
  }

  getNotifyTplManager(): NotifyTplCache {
    return this.managers.notifyTpl
  }

  getTodoTypeManager(): TodoTypeCache {
    return this.managers.todoType
  }

  getMsgTplManager(): MsgTplCache {
    return this.managers.msgTpl
  }

  getProfileManager(): ProfileManager {
    return this.managers.profile
  }

  /** Starts the IM client with the cache's handlers. Everything is loaded at the login. */
  init(options: CacheOptions = {}): void {
    this.callbacks = options
    this.config.RESET_BY_CONFIG(options)
    this.initCallbacks(options)
    this.chat.initSDK(options.initSDK)
    this.chat.init({ ...sessionHandlers(this), ...eventHandlers, onTransparentMessage })
  }

  initLoadModules(): void {
    loadModules(this)
  }

  checkLocalCache(): void {
    checkLocalCache(this)
  }

  /** Shows what is stored of the member's conversations, before he can be logged in. Says whether there are any. */
  async showStored(memberId: string): Promise<boolean> {
    this.chat.setUser(memberId)
    this.initCache()
    const { count } = await this.managers.digest.showStored()
    // what was muted the last time is stored with them
    if (count) this.managers.profile.beginCounting()
    // The rows are drawn once, with their names.
    this.database.roster.hurryRosterInfos()
    this.database.digest.hurryPubaccounts()
    await this.database.manager.allAnswered()
    this.tellChanges()
    return count > 0
  }

  /** Puts the chat with oneself in its place. */
  initCache(): void {
    this.managers.assistant.initCache()
  }

  /** The page speaks another language now. */
  updateLanguage(texts: LanguageTable): void {
    const name = translate(texts, this.config.FILE_ASSISTANT.name)
    this.managers.assistant.updateCache({ id: this.chat.getUserID(), name })
    const { digest } = this.managers
    const todos = digest.getTodoDigest()
    // the service says what the newest one is about
    if (todos instanceof IMTodoDigest && todos.isCounted) digest.getRemoteTodo({})
  }

  clearTimeout(): void {
    this.managers.roster.clearTimeout()
  }

  login(...login: Parameters<KWIMChat['login']>): void {
    this.chat.login(...login)
  }

  logout(...status: Parameters<KWIMChat['logout']>): void {
    this.AutoPresencesTimer?.()
    this.AutoPresencesTimer = this.catchUp = undefined
    this.destory()
    // the next user may have the same conversations, and other files in them
    this.managers.file.destory()
    this.chat.logout(...status)
  }

  /** Forgets what belongs to the user. Files, devices and templates stay. */
  destory(): void {
    const { roster, message, group, digest, pubAccount, assistant, profile, todo, notify } = this.managers
    for (const manager of [roster, message, group, digest, pubAccount, assistant, profile, todo, notify]) {
      manager.destory()
    }
    this.changes.forget()
    this.clearTimeout()
  }

  log(...line: Parameters<KWIMChat['log']>): void {
    this.chat.log(...line)
  }

  logEnable(): void {
    this.chat.logEnable()
  }

  getConnectStatus(): string {
    return this.chat.getConnectStatus()
  }

  isOnline(): boolean {
    return this.chat.isOnline()
  }
}
