import { type Fields } from '#common/json'
import { plainBody, robotAddress } from '../chat/body'
import { _checkUpdate, _requestCancel, requestWelcome } from '../facade/requests'
import { startSpeak, stopSpeak } from '../facade/speech'
import { RequestError, ask } from '../http'
import { fetchPackage } from '../packages/files'
import { type DictationEvent, startDictation } from '../speech/dictation'
import { type Callback } from '../util/callbacks'
import { initParam } from './initParam'

type Tell = (event: DictationEvent) => void

let recording: ReturnType<typeof startDictation> | undefined

/** The service wants a token: what it says itself helps nobody. */
const reasonOf = (error: unknown) =>
  error instanceof RequestError && error.status === 401 ? new Error('请输入 token') : error

const answer = (reply: Promise<unknown>, tell: Callback, failed?: { status: boolean }) =>
  void reply.then(
    message => tell({ status: true, message }),
    (error: unknown) => tell(failed, reasonOf(error)),
  )

/** What cards of the service know of the assistant around them. */
export const pemmoLight = {
  _initParam: initParam,
  _version: '🧭',
  initPemmo: (_configuration: unknown, tell: Callback) => tell({ status: true }),
  getInitParams: (tell: (param: typeof initParam) => void) => tell(initParam),
  requestChat({ text = '', extendAttribute, ...more }: Fields & { text?: string }, tell: Callback) {
    const url = robotAddress('robot/chat')
    const headers = { vlt_access_token: initParam.vltAccessToken }
    const body = { ...plainBody(text, extendAttribute ?? initParam.extendAttribute), ...more }
    answer(ask({ url, method: 'POST', headers, body }), tell)
  },
  requestWelcome: (tell: Callback) => answer(requestWelcome(), tell, { status: false }),
  requestCancel: _requestCancel,
  checkUpdate: _checkUpdate,
  notifyToKorvane() {},
  notifyToH5() {},
  executeH5Api() {},
  /** Loading and unpacking are one step here: the second one finds it done. */
  getH5Zip: ({ urlPath }: { urlPath: string }, tell: Callback & ((found: object) => void)) =>
    tell({ status: true, path: urlPath }),
  unZip: (
    { zipPath, modelId, version }: { zipPath: string; modelId: string; version: string },
    tell: (found: object) => void,
  ) =>
    void fetchPackage(zipPath, modelId, version).then(
      path => tell({ status: true, path }),
      () => {},
    ),
  startRecording(_options: unknown, tell: Tell) {
    recording?.cancel()
    recording = startDictation(tell)
  },
  stopRecording: () => recording?.stop(),
  startSpeaking: (text: { text: string }) => startSpeak(text, true),
  stopSpeaking: stopSpeak,
}
