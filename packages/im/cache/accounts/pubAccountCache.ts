import { assistantIdOf, isTenantAssistant } from '#common/ids'
import { BaseList, type Callbacks } from '#im/client'
import { KWIMCache } from '../cache'
import { currentSession } from '../session'
import type { AccountUpdate } from '../types'
import { refreshEntry } from './information'
import { IMPubAccount } from './pubAccount'

/** An AI assistant of the tenant, as the business service lists it. */
export interface Agent {
  staffId: string
  isPermission?: boolean | number
  name?: string
  avatar?: string
}

/** An agent robot, as the business service lists it. */
export interface AgentRobot {
  id?: string
  aiRobotId?: string
  robotUserId?: string
  name?: string
  robotName?: string
  logo?: string
  avatar?: string
  type?: string
  robotExplain?: string
}

/** The public accounts, by their ids. */
export class PubAccountCache extends BaseList<IMPubAccount> {
  updateCache(update: AccountUpdate): IMPubAccount | undefined {
    const { id } = update
    if (!id) return
    const known = this.get(id)
    const account = known ?? new IMPubAccount()
    if (!known) this.set(id, account)
    account.build(update)
    if (!known) KWIMCache.changedList(this)
    return account
  }

  /** Finds accounts by a part of their names, or of how these are spelled. */
  queryPubaccounts(keyword: string): IMPubAccount[] | undefined {
    return this.find(keyword, ({ id }) => !isTenantAssistant(id))
  }

  /** The same for the tenant's AI assistants. */
  querySecretary(keyword: string): IMPubAccount[] | undefined {
    return this.find(keyword, ({ id }) => isTenantAssistant(id))
  }

  private find(keyword: string, test: (account: IMPubAccount) => boolean): IMPubAccount[] | undefined {
    if (!keyword) return
    return this.filter(
      account =>
        test(account) &&
        [account.name, account.initial, account.integrated].some(text => text.includes(keyword)),
    )
  }

  updatePubAccounts(agents: Agent[]): void {
    for (const { isPermission, staffId, ...agent } of agents) {
      if (isPermission) this.get(assistantIdOf(staffId))?.updateInfoFromAgent(agent)
    }
  }

  updateClawPubAccounts(robots: AgentRobot[]): void {
    if (!Array.isArray(robots)) return
    const accounts = robots.flatMap(({ robotUserId: id, name, robotName, logo, robotExplain, type }) => {
      if (!id) return []
      const described = { description: robotExplain || '', messageModel: 1 }
      const account = this.updateCache({ id, ...described, loadedInfo: true, strong: true })
      account?.updateInfoFromClaw({ name, robotName, logo })
      return { id, ...described, name: name || robotName || '', photo: logo, type: type || 'pubaccount' }
    })
    if (accounts.length) KWIMCache.database.digest.insertPubaccount(accounts)
  }

  getRemote({ ids, success, error }: { ids: string[] } & Callbacks<void>): void {
    if (!ids?.length) return error?.()
    const isCurrent = currentSession()
    KWIMCache.chat.getPubAccounts({
      ids,
      success: accounts => {
        if (!isCurrent()) return
        if (accounts.length) KWIMCache.database.digest.insertPubaccount(accounts)
        for (const account of accounts) {
          if (this.updateCache({ ...account, strong: true })?.group) refreshEntry(account.id)
        }
        success?.()
      },
      error,
    })
  }

  destory(): void {
    this.clear()
  }
}
