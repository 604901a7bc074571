import type { CacheSurroundings } from './surroundings'
import { PubAccountCache } from './accounts/pubAccountCache'
import { Changes } from './changes'
import { colorUtil } from './color'
import { type CacheConfig, createConfig } from './config'
import { type DigestCache, createDigestCache } from './digests/digestCache'
import { FileCache } from './files/fileCache'
import { type GroupCache, createGroupCache } from './groups/groupCache'
import { type MessageCache, createMessageCache } from './messages/messageCache'
import { notBuilt } from './notBuilt'
import { NotifyCache } from './notices/notifyCache'
import type { CacheOptions, PageHooks } from './pageHooks'
import { AssistantCache } from './profiles/assistants'
import { DeviceCache } from './profiles/devices'
import { ProfileManager } from './profiles/profileManager'
import { RosterCache } from './rosters/rosterCache'
import { spellUtil } from './spelling'
import { MsgTplCache } from './templates/msgTplCache'
import { NotifyTplCache } from './templates/notifyTplCache'
import { TodoTypeCache } from './templates/todoTypeCache'
import { TodoCache } from './todos/todoCache'

const nothing = () => undefined

/** The hooks until the page has brought its own. */
const noHooks: PageHooks = {
  getCurSpaceId: nothing,
  getTenantIdWithQzId: nothing,
  getAccessToken: nothing,
  getSessionId: nothing,
  getZeqSign: nothing,
  getZeqToken: nothing,
  getStaticAddress: nothing,
  onUnReadedNumChanged: nothing,
  getSpaceList: nothing,
  onRevokeStatedChanged: nothing,
  onDigestUpdated: nothing,
  checkHasCommonTenant: nothing,
}

/** Everything that the page knows of messaging: the managers, and what they share. */
export class CacheRoot {
  readonly chat: CacheSurroundings['chat']
  readonly database: CacheSurroundings['database']
  readonly clock: CacheSurroundings['clock']
  readonly idle: CacheSurroundings['idle']
  readonly storage: CacheSurroundings['storage']
  /** What the managers ask and tell the page. */
  hooks: PageHooks = noHooks
  /** What the page wants to hear of. */
  callbacks: CacheOptions = {}

  private readonly changes: Changes
  private readonly config: CacheConfig
  private readonly managers

  constructor({ chat, database, clock, idle, storage, page, pictures }: CacheSurroundings) {
    this.chat = chat
    this.database = database
    this.clock = clock
    this.idle = idle
    this.storage = storage
    this.changes = new Changes(clock, page)
    this.config = createConfig(pictures, () => chat.getResource())
    this.managers = {
      todo: new TodoCache(),
      roster: new RosterCache(),
      message: createMessageCache(),
      group: createGroupCache(),
      digest: createDigestCache(),
      pubAccount: new PubAccountCache(),
      assistant: new AssistantCache(),
      device: new DeviceCache(),
      file: new FileCache(),
      notify: new NotifyCache(),
      notifyTpl: new NotifyTplCache(),
      todoType: new TodoTypeCache(),
      msgTpl: new MsgTplCache(),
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

  init(_options?: CacheOptions): void {
    notBuilt('KWIMCache.init')
  }
}
