import { BrowserType } from '#constant/browserKinds'
import { errorText } from '#constant/errorText'
import type { TencentLaunchRequest, ZhumuStartRequest } from '#constant/meetings'
import { createMeetingHosts } from '#main/meetings/hosts'
import { defineActions, type Shell } from '#main/types'
import { displayOf } from '#main/windows/placement'

interface Failure {
  errorMessage: string
}

/** Meetings and casts at either provider. */
export function meetingActions(shell: Shell) {
  const { tencent, zhumu, zhumuLog } = createMeetingHosts(shell)
  const { logger } = shell.loggers

  /** The page shows the reason. */
  async function attempt<Result>(failure: string, run: () => Promise<Result>): Promise<Result | Failure> {
    try {
      return await run()
    } catch (err) {
      logger.error(failure, { err })
      return { errorMessage: errorText(err) }
    }
  }

  return defineActions({
    /** 1: the window that casts is not on the primary display. */
    'bjcast-getScreenId': (): 0 | 1 => {
      const cast = shell.windowManager.get(BrowserType.CastWindow)
      const displays = shell.runtime.desktop.screens.all()
      return cast && !displayOf(cast.getBounds(), displays).primary ? 1 : 0
    },

    'zhumu-start': (window, request: ZhumuStartRequest) =>
      attempt('瞩目会议发起失败', () => zhumu.initAndStart(window, { ...request, path: zhumuLog })),
    'zhumu-closeMeeting': () => zhumu.closeMeeting(),
    'inZhumuOrTencent-meeting': () =>
      attempt('视频会议状态获取异常', async () => ({
        tencentCode: await tencent.inTencentMeeting(),
        zhumuCode: await zhumu.inZhumuMeeting(),
      })),

    'tencent-launch': (_window, request: TencentLaunchRequest) =>
      attempt('腾讯会议加入失败', () => tencent.launchMeeting(request)),
    'tencent-initAndLogin': (_window, request: TencentLaunchRequest) => tencent.initAndLogin(request),
    'tencent-unIniteSDK': (_window, options?: { reason?: string }) => tencent.unIniteSDK(options),
    'tencent-isSDKInit': () => tencent.isSDKInit(),
    'tencent-isSDKLogin': () => tencent.isSDKLogin(),
    'tencent-getCurrentMeetingInfo': () => tencent.getCurrentInfo(),
    'tencent-showMeetingView': () => tencent.showMeetingView(),
    'tencent-leaveMeeting': () => attempt('腾讯会议退出失败', () => tencent.leaveMeeting()),
    'tencent-uploadLogs': () => tencent.uploadLogs(),
    'tencent-showScreenCastView': () => tencent.showScreenCastView(),
    /** To the room of the running request, whatever the page says. */
    'tencent-startCast': () => tencent.startCast(),
    'tencent-decodeUltrasoundScreenCastCode': () => tencent.decodeUltrasoundScreenCastCode(),
    'tencent-discoverNearScreenCastCode': (_window, start: boolean) =>
      tencent.discoverNearScreenCastCode(start),
    'tencent-setUserConfiguration': (_window, data: { config_key: string; config_json?: unknown }) =>
      tencent.setUserConfiguration(data.config_key, data.config_json),
    'tencent-getUserConfiguration': (_window, data: { config_key: string }) =>
      tencent.getUserConfiguration(data.config_key),
  })
}
