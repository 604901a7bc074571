import type { KWIMChat } from '../types'

type Template<Result> = (texts: TemplateStringsArray, ...values: (string | number)[]) => Result

/** An "@" stays, so that addresses of people and groups can be read. */
const segment = (value: string | number) => encodeURIComponent(value).replaceAll('%40', '@')

/** A path, path`room/${id}/nickname`. No value in it can add a segment or a query. */
export const path: Template<string> = (texts, ...values) => String.raw({ raw: texts }, ...values.map(segment))

/** What the managers need to ask the IM service. Its addresses are templates like `path`. */
export function imService(chat: KWIMChat) {
  const tenant =
    (servlet: 'REST_USER_SERVLET' | 'REST_RESOURCE_SERVLET'): Template<string> =>
    (...rest) => {
      const { ETP_KEY, APP_KEY } = chat.getConfig().MULTI_TENANCY
      return `${chat.getServletPath()[servlet]}${ETP_KEY}/${APP_KEY}/${path(...rest)}`
    }
  const im = tenant('REST_USER_SERVLET')
  const own: Template<string> = (...rest) => im`${chat.getUserID()}/` + path(...rest)

  return {
    http: chat.surroundings.httpIM,
    /** Below the tenant. */
    im,
    /** Below the signed-in user. */
    own,
    /** Stored files. */
    resource: tenant('REST_RESOURCE_SERVLET'),
    /** Most of the service wants the IM token in the query, too. */
    withToken: (params: object = {}) => ({ params: { ...params, token: chat.getToken() } }),
  }
}
