/*
 * Turns the events of two services into frames and errors for their callers, with `openStream`
 * doing the request itself. A question to a robot may set something going, so it is sent once and
 * a lost line is reported. A text from the language service can be asked for again, and is, until
 * half a minute has passed. The host for a robot comes from what `findHome` has stored, so that
 * must have finished before `streamRobotChat` is called.
 */
import { type Clock, systemClock } from '#common/clock'
import { type Fields, fieldsOf, fromJson, textOf } from '#common/json'
import type { ServerEvent } from '#common/openEventStream'
import { initParam } from '../container/initParam'
import { __shared } from '../shared'
import { robotAddress, streamBody, withTenantGroup } from './body'
import { GATEWAY_TIMEOUT, type StreamError, type StreamHandle, lostText, openStream } from './eventStream'
import { homeOf } from './tenantHome'

export type { StreamError, StreamHandle } from './eventStream'

/**
 * An error closes nothing by itself: the caller aborts the handle, which brings `onEnd`. `onStart`
 * may come again when a request is repeated, and what was gathered before is then void.
 */
interface Callbacks<Frame> {
  onStart?: () => void
  onMsg: (frame: Frame) => void
  onEnd?: () => void
  onError: (error: StreamError) => void
}

/**
 * All fields of the service's frame, with its `finishReason` repeated as `finish`.
 */
export type ChatFrame = Fields & { finish: unknown; isFirst: boolean }
export interface PromptFrame {
  result: string
  finish: unknown
  isFirst: boolean
}

export const failureText = '对不起，请求出错啦，请您稍后重试！'

/** "[500][failed]", or "[1302][model:[busy]]": a code and what went wrong. */
function readFailure(text: string): StreamError | undefined {
  // The nested form goes first, since the plain pattern fits it too: "[1302][model:[busy]]" should
  // give the code "1302" with "busy", not with "model:[busy]". Text that fits neither gives
  // `undefined`.
  const nested = /^\[(\d+)\]\[.*?:\[(.*)\]\]/s.exec(text)
  const [, code, data] = nested ?? /^\[([^\]]*)\]\[(.*)\]/s.exec(text) ?? []
  return code === undefined ? undefined : { code, data }
}

/** What the service says about an error is JSON text, or stands as it is. */
const failureOf = ({ data }: ServerEvent): StreamError =>
  readFailure(textOf(fromJson(data) ?? data)) ?? { code: '', data }

function chatHeaders() {
  const { vltAccessToken, token, domainid } = initParam
  return {
    'Content-Type': 'application/json',
    Accept: '*/*',
    vlt_access_token: vltAccessToken,
    ...(token && { token }),
    ...(domainid && { domainid }),
  }
}

/** Asks a robot. A plain reply comes as an error of the code "-99", with the reply's bytes. */
export function streamRobotChat({
  prompt,
  param,
  onStart,
  onMsg,
  onEnd,
  onError,
}: Callbacks<ChatFrame> & { prompt: string; param: object }): StreamHandle {
  let isFirst = true
  // Looks up what is known and does not ask. For a tenant not yet found this is the user's own
  // host.
  const { host, tenantGroup } = homeOf(textOf(fieldsOf(param).tenantid))
  const fail = (code: string, statusText: string) => onError({ code, data: { statusText } })
  return openStream({
    url: withTenantGroup(robotAddress('robot/chat', host), tenantGroup),
    headers: chatHeaders(),
    body: JSON.stringify(streamBody(prompt, param)),
    onStart: () => onStart?.(),
    onEvent(event) {
      // Reading goes on after an error event unless the caller aborts.
      if (event.event === 'error') return onError(failureOf(event))
      const frame = fromJson(event.data)
      if (frame === undefined) return
      const fields = fieldsOf(frame)
      // `finish` and `isFirst` stand behind the spread, so fields of the same name in the frame
      // cannot replace them.
      onMsg({ ...fields, finish: fields.finishReason, isFirst })
      isFirst = false
    },
    // A 504 is kept out even when it is JSON: it tells of the wait, not of the work, and gets the
    // text that warns against sending twice.
    onRefused({ status, statusText, headers, body }) {
      // the service's own words
      if (status !== GATEWAY_TIMEOUT && headers.get('Content-Type')?.includes('application/json'))
        return onError({ code: '-99', data: body })
      // Told twice in a row: first the bare HTTP status, then the text meant for the user. Whoever
      // shows errors should let the second replace the first, as `useStreamedAnswer` does by
      // waiting a tick.
      onError({ code: '-1', data: { status, statusText } })
      fail(String(status), status === GATEWAY_TIMEOUT ? lostText : failureText)
    },
    // `fail` returns nothing, which keeps `openStream` from sending the question again.
    onLost: () => fail('', lostText),
    onEnd: () => onEnd?.(),
  })
}

const defaultPrompt = '0803bf85632d2000'

/** A developer may try another template. */
export const getPromptTemplateId = (): string => textOf(__shared.debugData.promptId) || defaultPrompt

/** In ms. Without the language service, so long and so often it is asked for. */
const patience = 30_000
const pause = 1000

/** Has the language service write a text. */
export function streamPromptTemplate({
  id = getPromptTemplateId(),
  prompt,
  onCreate,
  onStart,
  onMsg,
  onEnd,
  onError,
  clock = systemClock,
}: Callbacks<PromptFrame> & {
  id?: string
  prompt: string
  /** Gets what is about to be sent. */
  onCreate?: (body: string) => void
  clock?: Clock
}): StreamHandle {
  let isFirst = true
  let isPatient = true
  // A timer and not a comparison of times, so setting the clock back cannot prolong the waiting.
  // It counts from the call, across all repeats.
  const endPatience = clock.after(patience, () => (isPatient = false))
  const body = JSON.stringify({
    penalty_score: 1.2,
    repetition_penalty: 1,
    stream: 1,
    temperature: 0.75,
    top_p: 0.7,
    variables: { prompt },
  })
  // Runs before the request goes out and before the caller has the handle.
  onCreate?.(body)
  return openStream({
    url: `${initParam.juvHost}/ombra-aip-service/report/rest/api/prompt/template/v1/${id}`,
    headers: {
      'Content-Type': 'application/json',
      Accept: '*/*',
      vlt_access_token: initParam.vltAccessToken,
    },
    body,
    takesAnyType: true,
    onlyReads: true,
    clock,
    onStart: () => onStart?.(),
    onEvent(event) {
      if (event.event === 'error') return onError(failureOf(event))
      const frame = fromJson(event.data)
      if (frame === undefined) return
      const { result, finish_reason: finish } = fieldsOf(frame)
      // A refusal can come as ordinary text, such as "[500][failed]", in a first frame that is
      // also the last. Later or unfinished frames with brackets are taken as text.
      const refusal = isFirst && finish ? readFailure(textOf(result)) : undefined
      if (refusal) return onError(refusal)
      onMsg({ result: textOf(result), finish, isFirst })
      isFirst = false
    },
    onRefused: ({ status, statusText }) => onError({ code: '-1', data: { status, statusText } }),
    onLost() {
      // A number has `openStream` ask again after that many ms. Once patience is over, the error
      // is told and nothing returned, which stops the repeats.
      if (isPatient) return pause
      onError({ code: '', data: failureText })
    },
    onEnd() {
      // Takes the patience timer back when the stream ends or is aborted early.
      endPatience()
      onEnd?.()
    },
  })
}
