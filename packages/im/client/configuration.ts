/*
 * Builds the one settings object that the IM client works with. The options of the present call
 * are joined with the kept mark and host and with the place of deployment, while intervals and
 * limits are fixed here. Socket and REST addresses are put together by small helpers, and the
 * browser is read from the user agent.
 */
import type { KWIMConfiguration, SDKOptions, ServletPaths } from './types'

const HOUR = 3_600_000

/** What outlives a call of `initSDK`: a later call may leave these options out. */
export interface KeptOptions {
  clientMark: string
  wsurl: string
}

export interface Deployment {
  /** The domain of all addresses. */
  imDomain: string
  /** The page was loaded over a secure connection. */
  secure: boolean
}

export function createConfiguration(
  options: SDKOptions,
  kept: KeptOptions,
  { imDomain, secure }: Deployment,
): KWIMConfiguration {
  // A secure page may not open a plain ws: socket, so such a page gets wss whatever the options
  // say; `forceWss` can only add it elsewhere.
  const useHttps = secure || options.forceWss === true
  // The mark `pc` gives `pc-v2.8`, which the login also sends as its resource.
  const resource = `${kept.clientMark}-v2.8`
  return {
    KW_IM_DOMAIN: imDomain,
    RESOURCE: resource,
    MULTI_TENANCY: {
      ENABLE: true,
      ETP_KEY: options.etp ?? 'etp',
      APP_KEY: options.app ?? 'app',
      SEPARATOR: '.',
    },
    SENDINTERVAL: 200,
    SENDINTERVAL_RETRAY: 2000,
    SEND_RETRAY_TIMES: 4,
    GROUP: { MEMBERSLIMIT: 20 },
    BETCH_MAXLIMIT: { ROSTER: 200, PUBACCOUNT: 200, NOTIFY: 50 },
    SERVLET: servletPaths(options.origin),
    CONNECTION: {
      USE_HTTPS: useHttps,
      SERVER_NAME: imDomain,
      WS_BASE: kept.wsurl,
      WS_PORT: options.wsport,
      SECURE: false,
      ALLOW_PLAIN: true,
    },
    PING: { INTERVAL: 10_000, SLOW_INTERVAL: 10_000, TIMEOUT: 20_000 },
    DOMAIN: { CHATROOM: `conference.${imDomain}`, PUBACCOUNT: `pubaccount.${imDomain}` },
    EXPIRATION: { INVALID: 6 * HOUR, INSPECTION_INTERVAL: HOUR / 2 },
    LOG: { ENABLE: true, FILTER_LEVEL: 3 },
    BROWSER: browserOf(globalThis.navigator?.userAgent ?? ''),
    // Scheme, host and port are those of the call that built this object. After a change of host
    // the configuration has to be built and fetched anew.
    getWebSocketUrl: () => webSocketUrl(useHttps, kept.wsurl, options.wsport),
    getConnectionArgObj: () => ({
      domain: imDomain,
      resource,
      allow_plain: true,
      secure: false,
      register: false,
    }),
    getMessageVersion: () => 2,
  }
}

/**
 * On port 443 a gateway stands before the service and knows it by its path. The host may come with the port of the
 * portal, as on a company's own server.
 */
function webSocketUrl(useHttps: boolean, host: string, port: number | string | undefined): string {
  const scheme = useHttps ? 'wss' : 'ws'
  if (port === 443) return `${scheme}://${host}/ombra-im-connector`
  return `${scheme}://${host.replace(/:\d+$/, '')}:${port}`
}

/**
 * Brings any run of closing slashes or backslashes down to one slash. A missing address becomes
 * `/`, so paths built on it start at the root of the page's own host.
 */
const withSlash = (address = '') => String(address).replace(/[/\\]*$/, '/')

function servletPaths(origin: SDKOptions['origin'] = {}): ServletPaths {
  const im = withSlash(origin.im)
  const portal = withSlash(origin.dovHost)
  const center = `${portal}ombra-apcom-messagecenter`
  return {
    REST_USER_SERVLET: `${im}sysadmin/rest/user/`,
    REST_RESOURCE_SERVLET: `${im}sysadmin/rest/resource/`,
    USER_TODO: `${center}/todocenter/user/todo/`,
    REST_USER_TODO: `${center}/todocenter/rest/user/todo/`,
    REST_TODO_V2: `${center}/todocenter/rest/v2/`,
    REST_V1_NOTIFY: `${center}/work-notify-support/rest/v1/notify/`,
    REST_V1_ALL_NOTIFY: `${center}/work-notify-support/rest/v1/event/send`,
    REST_V1_MSG_TPL: `${center}/message-template/rest/v1/`,
    REST_DOV_HOST: portal,
  }
}

/**
 * The flags may overlap, as Chromium's Opera is both `opera` and `webkit`. Without a user agent
 * the version is empty and all flags are false.
 */
function browserOf(userAgent: string): KWIMConfiguration['BROWSER'] {
  const has = (name: RegExp) => name.test(userAgent)
  return {
    version: /(?:Chrome|Firefox|Version|rv)[/: ]([\d.]+)/.exec(userAgent)?.[1] ?? '',
    webkit: has(/webkit/i),
    opera: has(/opera|opr\//i),
    msie: has(/msie|trident/i),
    mozilla: has(/mozilla/i) && !has(/compatible|webkit/i),
  }
}
