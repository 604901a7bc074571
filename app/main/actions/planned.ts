import { type BrelWindow } from '#main/types'

type Failure = { errorMessage: string }

/**
 * Types of actions that pages may already be written against. Whoever builds one makes it a line of an action
 * table, and takes it out here.
 */
export interface PlannedActions {
  'bjcast-getScreenId'(window: BrelWindow): 0 | 1
  'zhumu-start'(window: BrelWindow, request: Record<string, unknown>): void | Failure
  'zhumu-closeMeeting'(window: BrelWindow): void
  'inZhumuOrTencent-meeting'(window: BrelWindow): { tencentCode: number; zhumuCode: number } | Failure
  'tencent-launch'(window: BrelWindow, request: Record<string, unknown>): void | Failure
  'tencent-initAndLogin'(window: BrelWindow, request: Record<string, unknown>): void
  'tencent-unIniteSDK'(
    window: BrelWindow,
    data?: { reason?: string },
  ): { skipped?: boolean; inMeeting?: boolean }
  'tencent-isSDKInit'(window: BrelWindow): boolean
  'tencent-isSDKLogin'(window: BrelWindow): boolean
  'tencent-getCurrentMeetingInfo'(window: BrelWindow): string
  'tencent-showMeetingView'(window: BrelWindow): void
  'tencent-leaveMeeting'(window: BrelWindow): { inMeeting: boolean } | Failure
  'tencent-uploadLogs'(window: BrelWindow): void
  'tencent-showScreenCastView'(window: BrelWindow): void
  'tencent-startCast'(window: BrelWindow, data?: unknown): void
  'tencent-decodeUltrasoundScreenCastCode'(window: BrelWindow): void
  'tencent-discoverNearScreenCastCode'(window: BrelWindow, start: boolean): void
  'tencent-setUserConfiguration'(window: BrelWindow, data: { config_key: string; config_json: string }): void
  'tencent-getUserConfiguration'(window: BrelWindow, data: { config_key: string }): void
}
