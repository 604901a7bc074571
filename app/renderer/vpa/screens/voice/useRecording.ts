import { onBeforeUnmount, ref } from 'vue'
import { Toast } from '#web/base/components/toast/toast'
import { stopSpeak } from '../../facade/speech'
import { useVpa } from '../../facade/useVpa'
import { textsOf } from '../../language'
import { type DictationEvent, startDictation } from '../../speech/dictation'
import { useInput } from '../../store/input'
import { useKeptText } from '../../util/keptHere'

/** What becomes of a recording: it is decided where the recording ends. */
export type Fate = 'send' | 'cancel' | 'edit'

interface Recording {
  fate: Fate
  dictation: ReturnType<typeof startDictation>
}

/** Speech becomes a question, at once or after its text was corrected. */
export function useRecording(begin = startDictation) {
  const { sendMessage } = useVpa()
  const input = useInput()
  const say = textsOf({
    zhs: {
      deaf: '获取录音权限失败，请检查设置',
      late: '您已允许，请再次点击开始录音',
      failed: '语音识别失败，请稍后重试',
    },
    zht: {
      deaf: '獲取錄音權限失敗，請檢查設置',
      late: '您已允許，請再次點擊開始錄音',
      failed: '語音識別失敗，請稍後重試',
    },
    en: {
      late: 'The microphone is ready now. Please press again',
      deaf: 'No access to the microphone. Please check the settings',
      failed: 'The speech was not understood. Please try again later',
    },
  })
  const isRecording = ref(false)
  const text = ref('')
  const volume = ref(0)
  /** The microphone needs a moment to open: what is said before is lost. */
  const isHearing = ref(false)
  let current: Recording | undefined

  const correction = ref('')
  useKeptText(correction, 'correctedText')
  const isEditing = ref(correction.value !== '')
  /** Its last words are still to come, and how much of it the panel shows. */
  let corrected: Recording | undefined
  let shown = ''

  function reset() {
    isRecording.value = isHearing.value = false
    text.value = ''
    volume.value = 0
  }

  /** Refused while an answer is on its way, the words wait to be sent. */
  function ask(value: string) {
    if (!sendMessage({ msg: value }) && value.trim()) input.setState({ value, mode: 'keyboard' })
  }

  /** What the user has changed meanwhile is his. */
  function showHeard(heard: string) {
    if (correction.value === shown) correction.value = shown = heard
  }

  function start() {
    if (isRecording.value) return
    stopSpeak()
    reset()
    isRecording.value = true
    const own = { fate: 'send' as Fate, dictation: begin(hear) }
    current = own

    function hear(event: DictationEvent) {
      const isCurrent = current === own
      if (event.eventType === 'recognizerVolume') {
        if (isCurrent) [isHearing.value, volume.value] = [true, event.volume]
        return
      }
      if (corrected === own && 'resultText' in event) showHeard(event.resultText)
      if (event.eventType === 'recognizerProgress') return void (isCurrent && (text.value = event.resultText))
      if (own.fate === 'send' && event.eventType === 'recognizerSuccess') ask(event.resultText)
      if (own.fate !== 'cancel' && event.eventType === 'recognizerFailure') {
        Toast({ message: say(event.cause ?? 'failed'), position: 'middle' })
      }
      if (isCurrent) end()
      // there is nothing to correct
      if (corrected === own && event.eventType === 'recognizerFailure' && !correction.value) endCorrection()
    }
  }

  function end() {
    current = undefined
    reset()
  }

  /** What was said is still understood to its end; only then it is sent. */
  function stop(fate: Fate) {
    if (!current) return
    const recording = current
    recording.fate = fate
    if (fate === 'edit') {
      corrected = recording
      correction.value = shown = text.value
      isEditing.value = true
    }
    end()
    if (fate === 'cancel') recording.dictation.cancel()
    else recording.dictation.stop()
  }

  function endCorrection() {
    if (corrected) corrected.fate = 'cancel'
    corrected?.dictation.cancel()
    corrected = undefined
    isEditing.value = false
    correction.value = ''
  }

  /** A refused question stays in the panel. */
  function sendCorrection() {
    if (sendMessage({ msg: correction.value })) endCorrection()
  }
  onBeforeUnmount(() => stop('cancel'))

  return {
    isRecording,
    isHearing,
    text,
    volume,
    start,
    stop,
    correction,
    isEditing,
    endCorrection,
    sendCorrection,
  }
}
