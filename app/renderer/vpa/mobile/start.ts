import type { StartRecord } from '#common/assistantPage'
import { type Fields, fieldsOf, numberIn, own, textOf } from '#common/json'
import { webOrigin } from '#constant/serviceOrigins'
import { type InitParam, initParam } from '../container/initParam'
import { pageOfWindow, route } from '../route'
import { start } from '../start'
import { type MobileClient, findMobileClient } from './client'
import { followMobileClient } from './events'
import { showConfigError } from '../developer/configError'
import { nativeSpeaker } from './speech'

type Ask = (answering: { success: (answer?: unknown) => void; fail: () => void }) => void

/** Nothing for a question that fails: the page then does without. */
const answerOf = (ask: Ask) =>
  new Promise<Fields>(done => ask({ success: answer => done(fieldsOf(answer)), fail: () => done({}) }))

/** What the page was opened for: it comes as the text of a query, in which everything is a text. */
function purposeOf(bizArgs: string): Partial<StartRecord> {
  const given = Object.fromEntries(new URLSearchParams(bizArgs))
  if (!given.scene) return {}
  const numbers = ['isAdmin', 'chatSource', 'chatSourceType'].flatMap(name => {
    const value = numberIn(given[name])
    return value === undefined ? [] : [[name, value]]
  })
  return { ...given, ...(Object.fromEntries(numbers) as object) }
}

async function readStart({ api, assistant }: MobileClient) {
  const [given, userInfo, hosts, system] = await Promise.all([
    new Promise<Fields>(done => assistant.getInitParams(params => done(fieldsOf(params)))),
    answerOf(answering => api.gainUserInfo(answering)),
    answerOf(answering => api.getMultiDataCenterConfig(answering)),
    answerOf(answering => api.getSystemInfo(answering)),
  ])
  const host = webOrigin(textOf(given.domain)) ?? textOf(given.host)
  const tenantId = textOf(given.tenantid)
  const juvHost = textOf(own(fieldsOf(fieldsOf(hosts.multidata).multidataUrl), tenantId)) || host
  const record: StartRecord = {
    ...purposeOf(textOf(given.bizArgs)),
    // whoever has opened the page decides on none of these
    useLocalServer: undefined,
    host,
    vltAccessToken: textOf(given.vltAccessToken),
    cache: '',
    language: textOf(system.JXLanguage) || textOf(system.language),
    settings: { userId: textOf(given.userid), tenantId, serviceHosts: [juvHost] },
  }
  const params = { ...given, host, juvHost, ...(Object.keys(userInfo).length && { userInfo }) }
  return { record, params: params as Partial<InitParam> }
}

/** The page runs in the mobile client, which knows who uses it and what for. */
export async function startInMobileClient(begin = start): Promise<void> {
  const client = findMobileClient()
  if (!client) return showConfigError()
  const { record, params } = await readStart(client)
  route.value = pageOfWindow(client) ?? '/'
  begin(record, {
    platform: 'JX_APP',
    speaker: nativeSpeaker(client),
    learn: () => Object.assign(initParam, params),
  })
  followMobileClient(client)
}
