import { BaseList } from '#im/client'
import { notBuilt } from '../notBuilt'
import type { Digest } from '../types'

export interface FoldUpdate {
  id?: string
  name?: string
  /** A member. */
  digest: Digest
}

/** Several entries under one row. */
export class IMFoldDigest extends BaseList<Digest> {
  readonly type = 'fold'
  id = ''
  name = ''
  /** Members on top of the list, and the others. */
  readonly stickList = new BaseList<Digest>()
  readonly normalList = new BaseList<Digest>()
  digestList: Digest[] = []
  unreadNum = 0
  /** Members with something unread. */
  unreadItem = 0
  /** The member with the newest message. */
  recent?: Digest
  digest = ''
  highlight = ''
  dateline = 0
  sortTime = 0
  /** How new the newest member was when the fold was last opened. */
  readDateline = 0
  declare from?: undefined
  declare parent?: undefined
  declare message?: undefined

  init(): void {
    notBuilt('IMFoldDigest.init')
  }

  build(_update: FoldUpdate): void {
    notBuilt('IMFoldDigest.build')
  }

  updateCache(_update: { digest: Digest }): void {
    notBuilt('IMFoldDigest.updateCache')
  }

  updateListCache(): void {
    notBuilt('IMFoldDigest.updateListCache')
  }

  resetReadedVersion(): void {
    notBuilt('IMFoldDigest.resetReadedVersion')
  }

  getUnreadNum(): void {
    notBuilt('IMFoldDigest.getUnreadNum')
  }

  updateStickCache(_id: string, _stick?: boolean): void {
    notBuilt('IMFoldDigest.updateStickCache')
  }

  removeCache(_id: string): Digest | undefined {
    return notBuilt('IMFoldDigest.removeCache')
  }
}
