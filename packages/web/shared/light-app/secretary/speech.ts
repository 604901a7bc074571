import type { LightAppHost } from '#common/hostedPages'
import { type Fields, isRecord, numberIn, textOf } from '#common/json'
import { logger } from '#common/logger'
import { type SpeechEvent, type StreamingSpeechPlayer, startSpeechSynthesis } from '../../speech/speechPlayer'

/** An answer that is read aloud while it still comes. */
interface Session {
  /** Nothing until the service is there; what comes meanwhile is gathered. */
  player?: StreamingSpeechPlayer
  text: string
  status: number
  seq: number
  /** The service has sent all of it. */
  isDone: boolean
}

const cancelled = -1
const lastPiece = 2

const sessions = new Map<string, Session>()

function end(id: string, session: Session) {
  if (sessions.get(id) === session) sessions.delete(id)
  session.player?.stop()
}

function flush(session: Session) {
  const { player, text, status } = session
  if (!player || (!text && status !== lastPiece)) return
  session.text = ''
  void player
    .sendData({ text, status, seq: session.seq++ })
    .catch((error: unknown) => logger.warn({ message: '超拟人语音合成异常', extra: { error } }))
}

async function begin(id: string, text: string, { status, tts, oral }: Fields, host: LightAppHost) {
  const session: Session = {
    text: '',
    status: numberIn(status) === lastPiece ? lastPiece : 1,
    seq: 1,
    isDone: false,
  }
  sessions.set(id, session)
  const tell = (event: object) =>
    host.sendDataBySubscribeEvent({ type: 'onTextTransferVoiceEvent', data: { id, ...event } })

  function success(event: SpeechEvent) {
    if (event.type === 'playstart') return tell(event)
    session.isDone ||= event.type === undefined
    // it may pause when the next words take their time
    if (!session.isDone || session.player?.isPlaying) return
    end(id, session)
    tell({ type: 'playend' })
  }
  function error(failure: object) {
    logger.error({ message: '文本转语音异常', extra: { id, failure } })
    tell(failure)
    // what has come of it is still heard
    session.isDone ||= session.status === lastPiece
    if (session.isDone && session.player && !session.player.isPlaying) end(id, session)
  }

  try {
    const options = { ...(isRecord(tts) && { tts }), ...(isRecord(oral) && { oral }) }
    session.player = await startSpeechSynthesis({ text: { text, status: 0 }, ...options, success, error })
  } catch (reason) {
    end(id, session)
    logger.warn({ message: '超拟人语音合成异常', extra: { id, reason } })
    throw { id, message: 'error' }
  }
  if (sessions.get(id) !== session) return session.player.stop()
  flush(session)
}

/** Takes the next piece of an answer that is read aloud. */
export async function transTextToVoice(data: Fields, host: LightAppHost) {
  const id = textOf(data.id)
  const text = textOf(data.text)
  const status = numberIn(data.status)
  const session = sessions.get(id)
  if (status === cancelled) {
    if (session) end(id, session)
  } else if (session) {
    session.text += text
    session.status = status ?? session.status
    flush(session)
  } else await begin(id, text, data, host)
  return { id, message: 'success' }
}
