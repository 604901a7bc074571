import type { IMMessage } from './messages/message'
import type { Digest, GivenSpace } from './types'

/** What the managers ask and tell the page. Each does nothing until the page has brought its own. */
export class PageLink {
  getCurSpaceId = (): string | undefined => undefined
  /** Without a space that of the current one. */
  getTenantIdWithQzId = (_spaceId?: string): string | undefined => undefined
  getAccessToken = (): string | undefined => undefined
  getSessionId = (): string | undefined => undefined
  getZeqSign = (): string | undefined => undefined
  getZeqToken = (): string | undefined => undefined
  /** The base address of static files. */
  getStaticAddress = (): string | undefined => undefined
  onUnReadedNumChanged = (_totals: { unreadTotalNum: number; unreadAiTotalNum: number }): void => {}
  getSpaceList = (_done: (spaces: GivenSpace[]) => void): void => {}
  /** The message can be taken back now, or no longer. */
  onRevokeStatedChanged = (_message: IMMessage): void => {}
  onDigestUpdated = (_entry: Digest): void => {}
  /** Whether the user shares a tenant with somebody. */
  checkHasCommonTenant = async (_userId: string): Promise<boolean | undefined> => undefined

  initCallbacks(page: Partial<PageHooks>): void {
    for (const name of hookNames) if (page[name]) Object.assign(this, { [name]: page[name] })
  }
}

export type PageHooks = Omit<PageLink, 'initCallbacks'>

const hookNames = Object.keys(new PageLink()) as (keyof PageHooks)[]
