import type { KWIMChat } from '../types'

/** A value as one segment of a path. An "@" stays, so that addresses of people and groups can be read. */
const segment = (value: string | number) => encodeURIComponent(value).replaceAll('%40', '@')

/**
 * What the managers need to ask the IM service. Its addresses are written as templates, own`room/info`, and no
 * value in them can add a segment or a query to the path.
 */
export function imService(chat: KWIMChat) {
  const tenant =
    (servlet: 'REST_USER_SERVLET' | 'REST_RESOURCE_SERVLET') =>
    (texts: TemplateStringsArray, ...values: (string | number)[]) => {
      const { ETP_KEY, APP_KEY } = chat.getConfig().MULTI_TENANCY
      const path = String.raw({ raw: texts }, ...values.map(segment))
      return `${chat.getServletPath()[servlet]}${ETP_KEY}/${APP_KEY}/${path}`
    }
  const im = tenant('REST_USER_SERVLET')

  return {
    http: chat.surroundings.httpIM,
    /** Below the tenant. */
    im,
    /** Below the signed-in user. */
    own: (texts: TemplateStringsArray, ...values: (string | number)[]) =>
      im`${chat.getUserID()}/` + String.raw({ raw: texts }, ...values.map(segment)),
    /** Stored files. */
    resource: tenant('REST_RESOURCE_SERVLET'),
    /** Most of the service wants the IM token in the query, too. */
    withToken: (params: object = {}) => ({ params: { ...params, token: chat.getToken() } }),
  }
}
