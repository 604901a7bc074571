import type { PackageRefusal } from './channels/update'

/** What the client knows of its own update: the shell, the file updater and the pages speak of it in these words. */

/** Bits: a finished download has both. */
export const UpgradeState = {
  None: 0,
  Downloading: 1,
  Downloaded: 2,
  has: (status: number, bit: number) => (status & bit) !== 0,
  not: (status: number, bit: number) => (status & bit) === 0,
} as const

/** For the log. */
export const UpgradeStateNames: Readonly<Record<number, string>> = {
  [UpgradeState.None]: '开始',
  [UpgradeState.Downloading]: '下载中',
  [UpgradeState.Downloaded]: '已下载',
  [UpgradeState.Downloading | UpgradeState.Downloaded]: '已下载',
}

/** Why a check runs. */
export const UpgradeTrigger = {
  OnReceiveIM: '收到摘要更新时，每日一次',
  OnUserLogin: '用户登录',
  OnTopChecking: '顶部升级检查',
  OnSettingChecking: '设置检查新版本',
  OnInstallRecheck: '安装前复核发现更新版本',
} as const
export type UpgradeTriggerName = keyof typeof UpgradeTrigger

/** The platform's updater takes a whole package, the file updater what has changed, the user an installer. */
export const UpgradeType = {
  Full: '全量更新',
  Incremental: '增量更新',
  Package: '安装包升级',
} as const
export type UpgradeTypeText = (typeof UpgradeType)[keyof typeof UpgradeType]

/** What the user is told of a package that is not taken. */
export const refusals: Readonly<Record<PackageRefusal, string>> = {
  damaged: '安装失败，请稍后重试',
  foreign: '更新包的发布者与本客户端不符，已拒绝安装',
  outdated: '更新包比当前版本旧，已拒绝安装',
}

export const isRefused = (state: string): state is PackageRefusal => Object.hasOwn(refusals, state)
