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
