import { serverMark } from './appConfig'
import { logger } from './logger'
import { newestRequest } from './newestRequest'
import { askShell } from './shell'
import { type PageStorage, storage, storageKeys, storedValues } from './storage'
import type { RememberedAccount, UserInfo } from './userInfo'
import { vuexBridge } from './vuexBridge'

type Seal = (text: string) => Promise<string>

interface SavedRecord extends UserInfo {
  server?: string
}

/**
 * The user who signed in last, kept for the next start. The record holds access tokens: on the disk it lies
 * sealed, in memory it is there at once.
 */
export class SavedUser {
  readonly #storage: PageStorage
  readonly #seal: Seal
  readonly #unseal: Seal
  readonly #server: () => string
  #record: UserInfo | undefined
  readonly #writing = newestRequest()

  constructor(parts: { storage: PageStorage; seal: Seal; unseal: Seal; server: () => string }) {
    this.#storage = parts.storage
    this.#seal = parts.seal
    this.#unseal = parts.unseal
    this.#server = parts.server
  }

  get = () => this.#record

  /** Reads the record once, before the page draws anything. What an earlier version left unsealed is sealed now. */
  restore = async () => {
    const stored = this.#storage.get<string | UserInfo>(storageKeys.logonUser)
    if (typeof stored !== 'string') {
      this.#storage.remove(storageKeys.logonUser)
      return stored && this.set(stored)
    }
    try {
      const text = await this.#unseal(stored)
      this.#record = text ? this.#forThisServer(JSON.parse(text) as SavedRecord) : undefined
    } catch (error) {
      logger.error({ message: '读取已保存的登录用户失败', extra: { error } })
    }
  }

  /** Tokens are for the server that gave them. Who signed in there may still be who signs in here. */
  #forThisServer({ server, ...user }: SavedRecord): UserInfo {
    const isOther = server !== undefined && server !== this.#server()
    return isOther ? { ...user, token: '', sign: '', vlt_access_token: '' } : user
  }

  /**
   * Resolves when the record lies on the disk. Without a token the old one is gone from there before this returns;
   * a new token takes its place in one step, so that a client that ends meanwhile still knows its user.
   */
  set = async (record: UserInfo) => {
    const isWanted = this.#writing.begin()
    if (!record.token) this.#storage.remove(storageKeys.logonUser)
    this.#record = record
    try {
      const sealed = await this.#seal(JSON.stringify({ ...record, server: this.#server() }))
      if (isWanted()) this.#storage.set(storageKeys.logonUser, sealed)
    } catch (error) {
      logger.error({ message: '保存登录用户失败', extra: { error } })
    }
  }
}

const savedUser = new SavedUser({
  storage,
  seal: text => askShell('seal-text', { text }),
  unseal: text => askShell('unseal-text', { text }),
  server: serverMark,
})

/** With an argument the value is stored, without one the stored value is read. */
function avatarInfo(...accounts: [] | [Record<string, RememberedAccount>]) {
  const key = storageKeys.rememberedAccounts
  if (accounts.length) storage.set(key, accounts[0])
  return storage.get<Record<string, RememberedAccount>>(key)
}

export const clientSession = {
  restore: savedUser.restore,
  /** The signed-in user, else the one who signed in last. */
  getLogonUser(): UserInfo | undefined {
    const user = vuexBridge.getLogonUser()
    return user?.token ? user : savedUser.get()
  },
  setLogonUser: savedUser.set,
  getUnLoginUser: savedUser.get,
  avatarInfo,
  executiveInfo: storedValues.executiveInfo,
}
