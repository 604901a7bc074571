import { afterAll, beforeAll, expect, it } from 'vitest'
import { defaultSettings } from '#constant/deploymentSettings'
import { isOwnPath } from '#constant/ownPaths'
import { appConfig } from '#common/appConfig'
import { deploymentSettings } from '#common/deployment'
import { mergeApiDomains } from '#http/domains'
import { isError } from '#http/serviceError'
import { type Recorded, connectService, startRecorder } from './recorder'

/** What arrives besides method, path and query. */
interface Rest {
  /** JSON, the fields of a form, or the pairs of a multipart form. */
  body?: unknown
  /** For whom: the signed-in tenant unless it says something else. */
  tenant?: string
  headers?: Record<string, string>
  /** What the caller gets when it fails, where that is no error object. */
  failed?: unknown
  /** Tells by rejecting that no answer came, and perhaps a refusal as well. */
  rejects?: 'failure' | 'refusal too'
  /** Sent by the client that adds no headers of its own. */
  plain?: boolean
}

/**
 * Arguments of a call, and the request as it must arrive: 'GET /path?name=value'. "signed" and "portal" stand
 * before it; a portal request goes to no data centre. 'nothing' is sent by what only computes.
 */
type Case<Call> = [
  given: Call extends (...given: infer Given) => unknown ? Given : never,
  sent: string,
  rest?: Rest,
]

/** A line for each call that computes something: where the call says it all, a line would repeat it. */
type Table<Namespace> = { [Name in keyof Namespace]?: Case<Namespace[Name]> }

const segments = [
  'sorrel-ec-base',
  'sorrel-ec-contacts',
  'sorrel-ec-file',
  'sorrel-ec-link',
  'sorrel-ec-logger',
  'sorrel-ec-minor',
  'sorrel-ec-resource',
  'sorrel-ec-schedule',
  'ombra-aip-service',
  'ombra-apcom-auth',
  'ombra-apcom-file',
  'ombra-apcom-messagecenter',
  'ombra-apcom-search',
  'ombra-apcom-workbench',
  'ombra-craftel-mobile',
  'ombra-vortl-portal',
]
const chosenPaths = [
  'copilotSetting',
  'fileSizeLimit',
  'groupInfoList',
  'groupLabels',
  'spaceInfo',
  'switchLanguage',
  'watermarkConfig',
  'widgetTemplates',
]
const tenants = ['home', 'other']
const sessionPath = '/sorrel-ec-base/rest/juv_session/info'
const standardHeaders = { isajax: '1', vercode: appConfig.version }
const signedFields = ['vercode', 'language', 'locale', 'et', 'mirrel_product_line', 'ek2']

async function bodyOf({ headers, body }: Recorded) {
  const type = headers['content-type'] ?? ''
  if (type.startsWith('application/x-www-form-urlencoded')) {
    return Object.fromEntries(new URLSearchParams(String(body)))
  }
  if (!type.startsWith('multipart/form-data')) return body === '' ? undefined : body
  const form = await new Response(String(body), { headers: { 'Content-Type': type } }).formData()
  return [...form].map(([name, value]) => [name, typeof value === 'string' ? value : value.name])
}

/** The request in the words of the table, with the data centre that it went to. */
async function described(request: Recorded) {
  const { method, headers } = request
  const query = { ...request.query }
  const isSigned = signedFields.every(name => name in query)
  if (isSigned) for (const name of signedFields) delete query[name]
  const centre = tenants.find(tenant => request.path.startsWith(`/${tenant}/`))
  const path = centre ? request.path.slice(centre.length + 1) : request.path
  return {
    request: `${isSigned ? 'signed ' : ''}${centre ? '' : 'portal '}${method} ${path}`,
    query,
    body: await bodyOf(request),
    centre,
    tenant: headers.tenantid,
    session: headers.a01,
  }
}

function expected(sent: string, { body, plain, tenant = plain ? undefined : 'home' }: Rest) {
  const [request = '', query = ''] = sent.split('?')
  return {
    request,
    query: Object.fromEntries(new URLSearchParams(query)),
    body,
    centre: request.includes('portal ') ? undefined : tenant || 'home',
    tenant,
    session: tenant && tenant !== 'home' ? `session of ${tenant}` : undefined,
  }
}

/** The service with two data centres and two tenants; space 77 belongs to the one that is not signed in. */
export async function startService() {
  const recorder = await startRecorder()
  const requests: Recorded[] = []
  let reply: typeof recorder.answer = () => ({})
  recorder.answer = request => {
    if (!request.path.endsWith(sessionPath)) {
      requests.push(request)
      return reply(request)
    }
    return { body: { code: 200, data: { a01: `session of ${request.query.tenantId}` } } }
  }
  mergeApiDomains({
    multidata: {
      multidataCode: segments,
      multidataUrl: Object.fromEntries(tenants.map(tenant => [tenant, `${recorder.url}/${tenant}`])),
    },
  })
  deploymentSettings.applicationPaths = ['/sorrel-ec-schedule/card']
  deploymentSettings.servicePaths = Object.fromEntries(
    chosenPaths.map(name => [name, `/sorrel-ec-base/chosen/${name}`]),
  )
  const user = { member_id: '1001', tenant_id: 'home', token: 'token', qz_id: '11', vlt_user_id: 'u1001' }
  connectService(recorder.url, user, { tenantInfo: { '11': 'home', '77': 'other' } })

  return {
    ...recorder,
    requests,
    /** What the service says from now on. */
    say: (body: unknown, status = 200) => void (reply = () => ({ status, body })),
    answerWith: (answer: typeof reply) => void (reply = answer),
    /** Runs a call and compares the one request that it makes. */
    async expectRequest(send: () => unknown, sent: string, rest: Rest = {}) {
      requests.length = 0
      const result = await send()
      if (sent === 'nothing') return void expect(requests).toEqual([])
      const [request] = requests
      expect(requests).toHaveLength(1)
      expect(await described(request!)).toEqual(expected(sent, rest))
      expect(request!.headers).toMatchObject({ ...(!rest.plain && standardHeaders), ...rest.headers })
      return result
    },
  }
}

const refusal = { code: 5, message: 'refused' }

/** Checks each call of a namespace: what it sends, and that no failure surprises its caller. */
export function describeRequests<Namespace extends object>(namespace: Namespace, table: Table<Namespace>) {
  let service: Awaited<ReturnType<typeof startService>>
  beforeAll(async () => void (service = await startService()))
  afterAll(() => service.stop())

  const lines = Object.entries(table) as [keyof Namespace & string, [unknown[], string, Rest?]][]
  it.each(lines)('%s', async (name, [given, sent, rest = {}]) => {
    const send = async () => (namespace[name] as (...values: unknown[]) => unknown)(...given)
    service.say({ code: 0 })
    await service.expectRequest(send, sent, rest)
    if (sent === 'nothing') return
    // or others' links could do it as the user
    const places = { settings: defaultSettings(), apiDomains: {} }
    if (!rest.plain) expect(isOwnPath(places, new URL(service.requests[0]!.path, service.url))).toBe(true)

    const expectFailure = async (mayReject: boolean) => {
      if (mayReject) return expect(send()).rejects.toSatisfy(isError)
      const result = await send()
      if ('failed' in rest) expect(result).toEqual(rest.failed)
      else expect(isError(result)).toBe(true)
    }
    service.say(refusal)
    await expectFailure(rest.rejects === 'refusal too')
    service.say('', 500)
    await expectFailure(rest.rejects !== undefined)
  })
}
