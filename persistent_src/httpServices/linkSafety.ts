import { vuexBridge } from '#common/vuexBridge'
import { call } from './call'
import { resolveServiceUrl } from './domains'

export const linkSafety = {
  /** What the service thinks of a web address: "white", "black", "unknown" and others. */
  checkURLSafe: (url: string, sceneType = 'clickLink') =>
    call.post<string>('/sorrel-ec-base/security/pc/inspect/url', {
      url,
      sceneType,
      businessType: 'sorrel-ec-pc',
    }),

  /** The page that warns of an address, or stops there. */
  wrapperdUrl(url: string, verdict = 'unknown') {
    const page = verdict === 'black' ? 'abort' : 'warning'
    const locale = vuexBridge.getLanguage().alias || 'zh_CN'
    return resolveServiceUrl(
      `/sorrel-ec-link/zul-wh/setting/index.html#/security/${page}` +
        `?locale=${locale}&referrerUrl=${encodeURIComponent(url)}`,
    )
  },
}
