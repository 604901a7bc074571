import { fieldsOf, textOf } from '#common/json'
import { initParam } from '../container/initParam'
import { jxEnv } from '../environment'
import { ask } from '../http'

/** The assistant's service signs each connection to the speech service; pages hold no key. */
export async function openSpeechSocket(kind: 'iat' | 'tts', signal: AbortSignal): Promise<WebSocket> {
  const host = jxEnv.settings?.speechHosts?.[kind] ?? ''
  const query = new URLSearchParams({ host, path: `/v2/${kind}`, domainId: 'plovik' })
  const reply = await ask({
    url: `${initParam.host}/ombra-aip-vpa/apiregister/xunfei/getVoiceDictToken?${query}`,
    signal,
  })
  const url = textOf(fieldsOf(fieldsOf(reply).data).url)
  if (!/^wss?:/.test(url)) throw new Error('no address of the speech service')
  const socket = new WebSocket(url)
  signal.addEventListener('abort', () => socket.close())
  await new Promise<void>((done, fail) => {
    socket.addEventListener('open', () => done())
    socket.addEventListener('error', () => fail(new Error('no connection to the speech service')))
  })
  return socket
}

/** Names whose account speaks. */
export const speechAccount = () => ({ app_id: jxEnv.settings?.speechAppId ?? '' })
