/**
 * Names that the client offers and nobody has built yet: shell actions, invoke channels and calls between page
 * features. Using one fails with its name. Whoever builds it takes the name out.
 */
export const notBuilt: ReadonlySet<string> = new Set([
  'tray-create',
  'tray-setTitle',
  'tray-flashFrame',
  'gs-register',
  'gs-unRegister',
  'gs-isRegistered',
  'cut-screen',
  'clean-screen-cache',
  'update-screen-cache',
  'cli-start',
  'cli-command-result',
  'screen-getDisplayMatching',
  'bjcast-getScreenId',
  'zhumu-start',
  'zhumu-closeMeeting',
  'inZhumuOrTencent-meeting',
  'tencent-launch',
  'tencent-initAndLogin',
  'tencent-unIniteSDK',
  'tencent-isSDKInit',
  'tencent-isSDKLogin',
  'tencent-getCurrentMeetingInfo',
  'tencent-showMeetingView',
  'tencent-leaveMeeting',
  'tencent-uploadLogs',
  'tencent-showScreenCastView',
  'tencent-startCast',
  'tencent-decodeUltrasoundScreenCastCode',
  'tencent-discoverNearScreenCastCode',
  'tencent-setUserConfiguration',
  'tencent-getUserConfiguration',
])

export const notBuiltError = (name: string): Error => new Error(`notBuilt: ${name}`)
