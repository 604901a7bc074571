/*
 * Asks the portal about applications, banners and themes, and sends it changes to them. Most
 * functions split their argument into request fields and callbacks, start a `call`, and pass the
 * pending reply to `answer` with a function that shapes it. `asItIs` stands where the reply needs
 * no shaping, while application lists go through `appsIn` and `categoriesIn`, which turn the
 * fields that screens read into texts. `getWebTheme` and `rqLoginInfo` take no callbacks and
 * return the promise of `call.get` itself. No state is kept between calls.
 */
import { fieldsOf, recordsOf, textOf } from '#common/json'
import { vuexBridge } from '#common/vuexBridge'
import { call } from '../call'
import { type Callbacks, answer, asItIs } from './answer'
import { builtInBanner } from './builtInBanner'
import type { Id } from '../requestParts'

/**
 * Callers write `token`; the functions here take it out of the callbacks and send it in the query
 * as `access_token`.
 */
interface Token {
  token?: string
}

/**
 * The reply reaches the caller unshaped, so the index signature lets through whatever other fields
 * the service sends.
 */
export interface AppDetail {
  id?: string
  serviceCode: string
  pcUrl?: string
  pcOpenType?: number
  appType?: number
  [field: string]: unknown
}

/** An application of the application centre. */
export interface AppItem {
  /**
   * `appsIn` drops a record whose code comes out empty, so an item from there can be found by it.
   */
  serviceCode: string
  serviceName: string
  /** Names by language, or their JSON text. */
  serviceNameMultiLangText?: Record<string, string> | string
  serviceIcon?: string
  serviceType?: number
  tqeId?: string
  url?: string
  newApp?: number
}

/**
 * `categoriesIn` keeps just these five fields and makes `type` a text, so its result must not be
 * compared with a number by `===`.
 */
export interface AppCategory {
  id: string
  name: string
  code: string
  type: number | string
  sub?: AppItem[]
}

export interface AppBanner {
  id: string
  filePath: string
  url?: string
  title?: string
}

/** The new list, in its order. */
type AppOrder = { serviceCode: string }[]

/**
 * `pcEnable` may come as a text, and the text "false" counts as true in a plain condition, so
 * compare it explicitly.
 */
export interface PortalTheme {
  pcEnable?: boolean | string
  currentTheme?: string
  themeContent?: string
  theme?: string
  textColor?: string
}

/**
 * Version 1 of the application paths; `getAppOauth` writes its path out because it needs version
 * 2.
 */
const app = '/ombra-vortl-portal/apply/pc/api/v1/app'

/** A GET whose callers give nothing but the token. */
const read =
  <Result>(path: string) =>
  ({ token, ...callbacks }: Token & Callbacks<Result>) =>
    answer(call.get<Result>(path, { access_token: token }), callbacks, asItIs)

/**
 * The tenant goes out twice: in the query, and in the request settings given to `call`.
 */
export const getServiceInfo = ({
  token,
  serviceCode,
  tenantId,
  ...callbacks
}: Token & { serviceCode: string; tenantId?: string } & Callbacks<AppDetail>) =>
  answer(
    call.get<AppDetail>(`${app}/serviceVO`, { access_token: token, serviceCode, tenantId }, { tenantId }),
    callbacks,
    asItIs,
  )

/**
 * An empty `tenantId` becomes undefined, so it does not go out as an empty text. The space travels
 * as the header `qz_id`, not in the query.
 */
export const applyApp = ({
  token,
  appId,
  tenantId,
  qz_id,
  ...callbacks
}: Token & { appId: string; tenantId?: string; qz_id?: Id } & Callbacks<AppDetail>) =>
  answer(
    call.get<AppDetail>(
      `${app}/apply`,
      { access_token: token, tenantId: tenantId || undefined, appId },
      { headers: { qz_id } },
    ),
    callbacks,
    asItIs,
  )

export const getAppOauth = ({
  token,
  serviceCode,
  ...callbacks
}: Token & { serviceCode: string } & Callbacks<{ pcUrl: string }>) =>
  answer(
    call.get<{ pcUrl: string }>('/ombra-vortl-portal/apply/pc/api/v2/app/oauth', {
      access_token: token,
      serviceCode,
    }),
    callbacks,
    asItIs,
  )

/** Screens read these as texts, and an odd record must not take the others with it. */
const appsIn = (list: unknown): AppItem[] =>
  recordsOf(list)
    .map(app => ({
      ...app,
      serviceCode: textOf(app.serviceCode),
      serviceName: textOf(app.serviceName),
      serviceIcon: textOf(app.serviceIcon),
      url: textOf(app.url),
    }))
    .filter(({ serviceCode }) => serviceCode)

/**
 * Tells a missing list from an empty one: `[]` passes, while null or an object throws. It is
 * called inside the shaping functions given to `answer`, so the error arises there and not at the
 * caller's line.
 */
function insistOnList(value: unknown) {
  if (!Array.isArray(value)) throw new Error('the service has sent no list')
  return value as unknown[]
}

/**
 * Just the outer list is insisted on; `sub` goes straight to `appsIn`, so one category with an odd
 * `sub` does not fail the whole reply here.
 */
const categoriesIn = (list: unknown): AppCategory[] =>
  recordsOf(insistOnList(list)).map(({ id, name, code, type, sub }) => ({
    id: textOf(id),
    name: textOf(name),
    code: textOf(code),
    type: textOf(type),
    sub: appsIn(sub),
  }))

/**
 * The counterpart of `read` for application lists: the path is fixed once, and the function
 * returned checks and shapes the reply on each call.
 */
const readApps =
  (path: string) =>
  ({ token, ...callbacks }: Token & Callbacks<AppItem[]>) =>
    answer(call.get<unknown>(path, { access_token: token }), callbacks, list => appsIn(insistOnList(list)))

/** `auth` 1: what the user may use; 0: all of the tenant's. */
export const getAllApplications = ({
  token,
  auth,
  ...callbacks
}: Token & { auth: 0 | 1 } & Callbacks<AppCategory[]>) =>
  answer(call.get<unknown>(`${app}/all/application`, { access_token: token, auth }), callbacks, reply =>
    categoriesIn(fieldsOf(fieldsOf(reply).content).domain),
  )

export const getCommonServices = readApps(`${app}/common/serviceVO`)
export const getTenantServices = readApps(`${app}/tenant/serviceVO`)
export const getTenantVersion = read<{ hasNew?: boolean }>(`${app}/tenant/version`)
/** Whether the user looks after the tenant's applications. */
export const isSuperAdmin = read<boolean>('/ombra-vortl-portal/pc/api/v1/common/is/superAdmin')

/**
 * One address both adds and removes, told apart by `type`. The time goes in the body here, whereas
 * `saveTenantServices` has an array for a body and puts it in the query.
 */
export const setCommonServiceType = ({
  token,
  type,
  serviceCode,
  ...callbacks
}: Token & { type: 'add' | 'remove'; serviceCode: string } & Callbacks<unknown>) =>
  answer(
    call.post(
      `${app}/common/type/serviceCode`,
      { type, serviceCode, timeStamp: Date.now() },
      { params: { access_token: token } },
    ),
    callbacks,
    asItIs,
  )

/**
 * The body is the bare array, so the position of each entry is what carries the order.
 */
export const orderCommonServices = ({
  token,
  array,
  ...callbacks
}: Token & { array: AppOrder } & Callbacks<unknown>) =>
  answer(
    call.post(`${app}/common/order/serviceCode`, array, { params: { access_token: token } }),
    callbacks,
    asItIs,
  )

export const saveTenantServices = ({
  token,
  array,
  ...callbacks
}: Token & { array: AppOrder } & Callbacks<unknown>) =>
  answer(
    call.post(`${app}/tenant/serviceVO`, array, { params: { access_token: token, timeStamp: Date.now() } }),
    callbacks,
    asItIs,
  )

/**
 * The clock is read once because the time goes into both body and query; two readings could differ
 * by a millisecond.
 */
export function cancelTenantApply({ token, ...callbacks }: Token & Callbacks<unknown>) {
  const timeStamp = Date.now()
  return answer(
    call.post(`${app}/tenant/cancel`, { timeStamp }, { params: { access_token: token, timeStamp } }),
    callbacks,
    asItIs,
  )
}

export const recordPersonalUse = ({
  token,
  serviceCode,
  ...callbacks
}: Token & { serviceCode: string } & Callbacks<unknown>) =>
  answer(
    call.post(`${app}/person/use`, { serviceCode }, { params: { access_token: token } }),
    callbacks,
    asItIs,
  )

const banners = '/ombra-vortl-portal/apply/pc/api/v1/apply'

/** Banners without a picture of their own get the client's. */
export const getAppCenterBanners = ({ token, ...callbacks }: Token & Callbacks<AppBanner[]>) =>
  answer(call.get<AppBanner[]>(`${banners}/banner`, { access_token: token }), callbacks, list =>
    (Array.isArray(list) ? list : []).filter(Boolean).map(banner => ({
      ...banner,
      filePath: banner.filePath?.startsWith('http')
        ? banner.filePath
        : builtInBanner(vuexBridge.getLanguage().id),
    })),
  )

/**
 * The banner's fields are all optional to the compiler, whatever `type` says, so the caller must
 * see to it that the ones a change needs are there.
 */
export const setBannerType = ({
  token,
  type,
  id,
  url,
  filePath,
  title,
  ...callbacks
}: Token & { type: 'add' | 'update' | 'remove' } & Partial<AppBanner> & Callbacks<unknown>) =>
  answer(
    call.post(
      `${banners}/type/banner`,
      { type, id, url, filePath, title },
      { params: { access_token: token } },
    ),
    callbacks,
    asItIs,
  )

/**
 * Without callbacks, the caller has to await the result and test it with `isError` before reading
 * the theme.
 */
export const getWebTheme = ({ token }: Token) =>
  call.get<PortalTheme>('/ombra-vortl-portal/pc/api/v1/common/web/theme', { access_token: token })

/** Where the tenant's ERP server is, and how it calls the member. */
export const rqLoginInfo = ({ qzId, memberId }: { qzId?: string; memberId?: string }) =>
  call.get<{ rqUrl?: string; account?: string }>(
    '/sorrel-ec-openplatform/operation/zeqIntegrate/rqLoginInfo',
    { qzId, memberId },
  )
