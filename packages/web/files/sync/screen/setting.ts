import { keepsBoth, overwrites } from '../failure'
import type { SyncChoice } from '../folderSync'

/** What the set-up begins with; `fileId` names the folder that is changed. */
export type SyncSetting = Partial<SyncChoice> & { fileId?: string }
export type SyncResult = SyncChoice & { fileId?: string }

/** How names that are taken in the library are met, in the order of the choices. */
export const policies = [
  { policy: keepsBoth, name: '保留两者' },
  { policy: overwrites, name: '覆盖原文件' },
  { policy: '', name: '手动确认' },
] as const

export const nameOfPolicy = (policy: unknown) =>
  policies.find(each => String(each.policy) === String(policy ?? ''))?.name ?? '手动确认'

/** Types as the user writes them, with the signs of his keyboard. */
export const typesOf = (written: string) => written.replaceAll('；', ';')
