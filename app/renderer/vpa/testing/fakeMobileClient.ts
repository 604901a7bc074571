import { vi } from 'vitest'
import { findMobileClient } from '../mobile/client'

type Answers = Record<string, unknown>

/** A phone's client around the page: what it was asked, and what it answers by the name of the request. */
export function fakeMobileClient(answers: Answers = {}, params: object = {}) {
  const notifyToKorvane = vi.fn(({ action }: { action: string }, tell?: (answer: unknown) => void) =>
    tell?.(answers[action]),
  )
  const assistant = {
    notifyToKorvane,
    notifyToH5: vi.fn(),
    getInitParams: (tell: (given: object) => void) => tell(params),
  }
  const answer = (value: unknown) => (answering: { success: (given: unknown) => void }) =>
    answering.success(value)
  const call = vi.fn((name: string, _data: object, tell?: (answer: unknown) => void) => tell?.(answers[name]))
  vi.stubGlobal('KWZeqBridge', { call })
  const kept = vi.fn()
  vi.stubGlobal('api', {
    systemType: 'android',
    safeArea: { top: 24, bottom: 0 },
    pageParam: {},
    require: (name: string) => (name === 'pemmoLight' ? assistant : undefined),
    getMultiDataCenterConfig: answer(answers.hosts),
    gainUserInfo: answer({ name: '张三' }),
    getSystemInfo: answer({ language: 'zh_CN' }),
    getUserFontSize: answer({ level: '1' }),
    addEventListener() {},
    setStatusBarStyle() {},
    setPrefs: kept,
    setStorage: kept,
    hasPermission: () => [{ granted: false }],
    requestPermission() {},
  })
  findMobileClient()
  return { asked: notifyToKorvane, bridge: call, kept }
}

export function leaveMobileClient() {
  vi.unstubAllGlobals()
  findMobileClient()
}
