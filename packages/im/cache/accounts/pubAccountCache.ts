import { BaseList, type Callbacks } from '#im/client'
import { notBuilt } from '../notBuilt'
import type { AccountUpdate } from '../types'
import { IMPubAccount } from './pubAccount'

/** An AI assistant of the tenant, as the business service lists it. */
export interface Agent {
  staffId: string
  isPermission?: boolean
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
    if (!update.id) return
    const account = this.get(update.id) ?? this.set(update.id, new IMPubAccount())
    account?.build(update)
    return account
  }

  queryPubaccounts(_keyword: string): IMPubAccount[] | undefined {
    return notBuilt('PubAccountCache.queryPubaccounts')
  }

  updatePubAccounts(_agents: Agent[]): void {
    notBuilt('PubAccountCache.updatePubAccounts')
  }

  updateClawPubAccounts(_robots: AgentRobot[]): void {
    notBuilt('PubAccountCache.updateClawPubAccounts')
  }

  querySecretary(_keyword: string): IMPubAccount[] | undefined {
    return notBuilt('PubAccountCache.querySecretary')
  }

  getRemote(_options: { ids: string[] } & Callbacks<void>): void {
    notBuilt('PubAccountCache.getRemote')
  }

  destory(): void {
    this.clear()
  }
}
