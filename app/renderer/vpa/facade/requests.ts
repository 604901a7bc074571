import { type Fields, fieldsOf, fromJson, givenFields, recordsOf, textOf } from '#common/json'
import { plainBody, robotAddress, withTenantGroup } from '../chat/body'
import { initParam } from '../container/initParam'
import { GATEWAY_TIMEOUT, lostText, silence } from '../chat/eventStream'
import { type Request, RequestError, ask } from '../http'
import { checkAddress } from '../packages/check'
import { pageText } from '../pageText'
import { atService, isServiceAddress } from '../serviceAddress'
import { useMsgList } from '../store/messages'
import { type AnswerItem, type DigitalRobot, SystemRobot } from '../types'
import { type Callback, processCallbackData } from '../util/callbacks'
import { getData, setData } from '../util/values'

const registry = '/ombra-aip-vpa/apiregister'

/** The user's token goes to the service alone, whatever address a card names. */
const signed = (url: string): Record<string, string> =>
  isServiceAddress(url) ? { vlt_access_token: initParam.vltAccessToken } : {}

/** Asks the service; a card may name the address. `isPlatform`: the platform's services, and not the assistant's own. */
export function request(
  { url, method, data }: { url: string; method?: string; data?: unknown },
  isPlatform = false,
) {
  const address = atService(url, isPlatform ? initParam.juvHost : initParam.host)
  return ask({ url: address, method, headers: signed(address), body: fieldsOf(data).body })
}

/** Where no answer comes nobody knows what was done, and whoever reads that it has failed would do it again. */
export async function act(order: Request) {
  try {
    return await ask(order)
  } catch (error) {
    const isAnswer = error instanceof RequestError && error.status !== GATEWAY_TIMEOUT
    const onlyReads = /^(get|head)$/i.test(order.method ?? 'GET')
    throw isAnswer || onlyReads || order.signal?.aborted ? error : new RequestError(pageText(lostText))
  }
}

/** The same for code that expects a whole response. */
export async function promiseRequest({
  url,
  method = 'GET',
  data,
  headers,
}: Omit<Request, 'body' | 'signal'> & { data?: unknown }) {
  const address = atService(url, initParam.juvHost)
  const answer = await act({ url: address, method, headers: { ...signed(address), ...headers }, body: data })
  return { data: answer, status: 200, statusText: 'OK' }
}

const unknownSkill = (): Omit<AnswerItem, 'id'> => ({
  data: { modelID: 'SimpleText', text: pageText('对不起，我还没有学会这项技能') },
})

/** A stream that came in one piece: the entries of all its frames, or their text. */
function entriesOf(stream: string): Omit<AnswerItem, 'id'>[] {
  const frames = stream
    .split('\n\n')
    .filter(piece => piece.trim())
    .map(piece => fromJson(piece.replace('data:', '')))
  if (frames.includes(undefined)) return [unknownSkill()]
  const entries = frames.flatMap(frame => recordsOf(fieldsOf(frame).responses))
  if (entries.length) return entries.map(entry => ({ ...entry, data: fieldsOf(entry.data) }))
  const text = frames.map(frame => textOf(fieldsOf(frame).result)).join('')
  return [{ data: { modelID: 'SimpleText', text } }]
}

/** Asks a robot that does not stream. */
export function chat({ text, extendAttribute }: { text: string; extendAttribute?: unknown }, tell: Callback) {
  const { addMsg } = useMsgList()
  act({
    url: robotAddress('robot/chat'),
    method: 'POST',
    patience: silence.ofWork,
    headers: { vlt_access_token: initParam.vltAccessToken },
    body: plainBody(text, extendAttribute),
  }).then(
    reply => {
      if (typeof reply === 'string' && reply.includes('\n\n')) entriesOf(reply).forEach(addMsg)
      else tell({ status: true, message: reply })
    },
    (error: unknown) => tell(undefined, error),
  )
}

export interface Feedback {
  contextId: string
  feedbackType1: number
  feedbackType2?: number
  comment?: string
}

/** Tells what the user thinks of an answer, and whether the service has taken it. `tell` hears only of success. */
export async function VPARequestFeedBack(
  feedback: Feedback,
  tell: (reply: unknown) => void = () => {},
): Promise<boolean> {
  const url = withTenantGroup(`${initParam.host}${registry}/apppro/v2/robot/feedback`)
  const reply = await ask({ url, method: 'POST', headers: signed(url), body: feedback }).catch(
    () => undefined,
  )
  const isTaken = textOf(fieldsOf(reply).code) === '200'
  if (isTaken) tell(reply)
  return isTaken
}

const settle = (answer: Promise<unknown>, tell: Callback) =>
  answer.then(
    message => tell({ status: true, message }),
    (error: unknown) => tell({ status: false, message: error }),
  )

/** The service forgets what was said before. */
export function _requestCancel(tell: Callback) {
  const { appcode, devicetype = 'android', userid, locale = 'zh_cn', tenantid } = initParam
  const body = { appcode, devicetype, userid, locale, tenantid }
  void settle(request({ url: `${registry}/apppro/v2/robot/forget`, method: 'POST', data: { body } }), tell)
}

/** Which package the service offers: of the pages themselves (0), or of a card (1). */
export function _checkUpdate(
  { type = 0, modelId = '' }: { type?: number; modelId?: string },
  tell: Callback,
) {
  void settle(request({ url: checkAddress(type, modelId) }), tell)
}

/** Keeps how each robot greets. */
export async function getRobotListInfo() {
  const reply = await request({
    url: `${registry}/webrobot/gateway/digital/listAll`,
    method: 'POST',
    data: { body: { pageNo: 1, pageSize: 20 } },
  }).catch(() => undefined)
  const { status, data } = fieldsOf(reply)
  if (textOf(status) !== '1') return
  const greetings = recordsOf(fieldsOf(data).data).map(({ digitalCode, greetingMsg }) => [
    textOf(digitalCode),
    { msg: textOf(greetingMsg) },
  ])
  setData('greetingMsg', { ...fieldsOf(getData('greetingMsg')), ...Object.fromEntries(greetings) })
}

export const getGreetingMsg = (digitalCode: string): { msg: string } => ({
  msg: textOf(fieldsOf((getData('greetingMsg') as Fields | undefined)?.[digitalCode]).msg),
})

const texts = (fields: Record<string, string | undefined>) => givenFields(fields) as Record<string, string>

/** Asks the robots' service, which wants to know who asks: in the address, the headers and the body. */
export function askRobots(name: string, body: object = {}) {
  const { tenantid, userid, devicetype = 'ios', vltuserid, locale, domainid, token, robotid } = initParam
  const given = { domainId: domainid, userId: userid, tenantId: tenantid, deviceType: devicetype, locale }
  const url = robotAddress(name)
  const headers = signed(url)
  return ask({
    url: `${url}?${new URLSearchParams(texts(given))}`,
    method: 'POST',
    headers: { ...texts({ token, domainid, robotid }), ...headers },
    body: { ...body, tenantid, userid, devicetype, vltuserid, ...headers },
  })
}

/** What one may ask, and the catalogue of help. */
export async function requestWelcome(): Promise<Fields> {
  const message = await askRobots('listAllWelcomeAndHelp')
  return processCallbackData({ status: true, message })
}

/** The published assistants, also those that stand in groups. */
export async function fetchPublishedRobots(): Promise<DigitalRobot[]> {
  const appcode = encodeURIComponent(initParam.appcode ?? 'plovik')
  const { data } = fieldsOf(
    await request({ url: `${registry}/digital/getByPublish?publish=1&appcode=${appcode}` }),
  )
  if (!data) return [SystemRobot]
  const flat = (robots: unknown): Fields[] =>
    recordsOf(robots).flatMap(robot => [...(robot.digitalCode ? [robot] : []), ...flat(robot.robotList)])
  return flat(data) as DigitalRobot[]
}
