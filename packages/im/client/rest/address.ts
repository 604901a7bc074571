import type { KWIMChat } from '../types'

/** A value as one segment of a path. An "@" stays, so that addresses of people and groups can be read. */
const segment = (value: string | number) => encodeURIComponent(value).replaceAll('%40', '@')

/**
 * Addresses below the tenant's own folder of a service, written as a template: im`${user}/room/info`. No value
 * can add a segment or a query to its path.
 */
export function tenantAddresses(chat: KWIMChat) {
  const below =
    (servlet: 'REST_USER_SERVLET' | 'REST_RESOURCE_SERVLET') =>
    (texts: TemplateStringsArray, ...values: (string | number)[]) => {
      const { ETP_KEY, APP_KEY } = chat.getConfig().MULTI_TENANCY
      const path = String.raw({ raw: texts }, ...values.map(segment))
      return `${chat.getServletPath()[servlet]}${ETP_KEY}/${APP_KEY}/${path}`
    }
  return { im: below('REST_USER_SERVLET'), resource: below('REST_RESOURCE_SERVLET') }
}
