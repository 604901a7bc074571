import type { Fields } from '#common/json'
import { plainBody } from '../chat/body'
import { _checkUpdate, _requestCancel, askRobots } from '../facade/requests'
import { speakNow, stopSpeak } from '../facade/speech'
import { RequestError } from '../http'
import { logger } from '../log'
import { type DictationEvent, startDictation } from '../speech/dictation'
import type { Callback } from '../util/callbacks'
import { initParam } from './initParam'
import { serverAPI } from './serverAPI'

type Tell = (event: DictationEvent & { status?: boolean }) => void

let recording: ReturnType<typeof startDictation> | undefined

/** The service wants a token: what it says itself helps nobody. */
const reasonOf = (error: unknown) =>
  error instanceof RequestError && error.status === 401 ? new Error('请输入 token') : error

const answer = (reply: Promise<unknown>, tell: Callback, failed?: { status: boolean }) =>
  void reply.then(
    message => tell({ status: true, message }),
    (error: unknown) => tell(failed, reasonOf(error)),
  )

type Found = (found: { status: boolean; path: string }) => void

/** Who waits for files hears of them, or nothing. */
const onSuccess = (work: Promise<Parameters<Found>[0]>, tell: Found) =>
  void work.then(tell, (error: unknown) => logger.warn('智能助手卡片的文件下载失败', { error }))

/** What cards of the service know of the assistant around them. */
export const pemmoLight = {
  _initParam: initParam,
  _version: '🧭',
  initPemmo: (_configuration: unknown, tell: Callback) => tell({ status: true }),
  getInitParams: (tell: (param: typeof initParam) => void) => tell(initParam),
  requestChat({ text = '', extendAttribute, ...more }: Fields & { text?: string }, tell: Callback) {
    const body = { ...plainBody(text, extendAttribute ?? initParam.extendAttribute), ...more }
    answer(askRobots('robot/chat', body), tell)
  },
  requestWelcome: (tell: Callback) => answer(askRobots('listAllWelcomeAndHelp'), tell, { status: false }),
  requestCancel: _requestCancel,
  checkUpdate: _checkUpdate,
  notifyToKorvane() {},
  notifyToH5() {},
  executeH5Api() {},
  getH5Zip: (order: { urlPath: string }, tell: Found) => onSuccess(serverAPI.getH5Zip(order), tell),
  unZip: (order: { zipPath: string; modelId: string; version: string }, tell: Found) =>
    onSuccess(serverAPI.unZip(order), tell),
  startRecording(_options: unknown, tell: Tell) {
    recording?.cancel()
    recording = startDictation(event =>
      tell(event.eventType === 'recognizerVolume' ? event : { status: 'resultText' in event, ...event }),
    )
  },
  stopRecording: () => recording?.stop(),
  startSpeaking: ({ text }: { text: string }, tell?: Callback) =>
    void speakNow(text).finally(() => tell?.({ status: true })),
  stopSpeaking: stopSpeak,
}
