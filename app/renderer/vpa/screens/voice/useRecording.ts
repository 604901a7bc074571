import { onBeforeUnmount, ref } from 'vue'
import { Toast } from '#web/base/components/toast/toast'
import { stopSpeak } from '../../facade/speech'
import { useVpa } from '../../facade/useVpa'
import { textsOf } from '../../language'
import { type DictationEvent, startDictation } from '../../speech/dictation'
import { useInput } from '../../store/input'

/** What becomes of a recording: it is decided where the recording ends. */
export type Fate = 'send' | 'cancel'

/** Speech becomes a question. */
export function useRecording(begin = startDictation) {
  const { sendMessage } = useVpa()
  const input = useInput()
  const say = textsOf({
    zhs: { deaf: '获取录音权限失败，请检查设置', failed: '语音识别失败，请稍后重试' },
    zht: { deaf: '獲取錄音權限失敗，請檢查設置', failed: '語音識別失敗，請稍後重試' },
    en: {
      deaf: 'No access to the microphone. Please check the settings',
      failed: 'The speech was not understood. Please try again later',
    },
  })
  const isRecording = ref(false)
  const text = ref('')
  const volume = ref(0)
  let current: { fate: Fate; dictation: ReturnType<typeof startDictation> } | undefined

  function reset() {
    isRecording.value = false
    text.value = ''
    volume.value = 0
  }

  /** Refused while an answer is on its way, the words wait to be sent. */
  function ask(value: string) {
    if (!sendMessage({ msg: value }) && value.trim()) input.setState({ value, mode: 'keyboard' })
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
      if (event.eventType === 'recognizerVolume') return void (isCurrent && (volume.value = event.volume))
      if (event.eventType === 'recognizerProgress') return void (isCurrent && (text.value = event.resultText))
      if (own.fate === 'send' && event.eventType === 'recognizerSuccess') ask(event.resultText)
      if (own.fate === 'send' && event.eventType === 'recognizerFailure') {
        Toast({ message: say(event.isDeaf ? 'deaf' : 'failed'), position: 'middle' })
      }
      if (isCurrent) end()
    }
  }

  function end() {
    current = undefined
    reset()
  }

  /** What was said is still understood to its end; only then it is sent. */
  function stop(fate: Fate) {
    if (!current) return
    current.fate = fate
    const { dictation } = current
    end()
    if (fate === 'send') dictation.stop()
    else dictation.cancel()
  }
  onBeforeUnmount(() => stop('cancel'))

  return { isRecording, text, volume, start, stop }
}
