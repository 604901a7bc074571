import { computed, onScopeDispose, ref } from 'vue'
import { lang } from '#common/language'

/** After a code was asked for, the next request has to wait. */
export function useCodeCountdown(seconds = 60) {
  /** No code has been asked for since the start or the last reset. */
  const firstGetCode = ref(true)
  const countdown = ref(seconds)
  const isGettingCode = ref(false)
  let timer: ReturnType<typeof setInterval> | undefined

  function stop() {
    clearInterval(timer)
    isGettingCode.value = false
    countdown.value = seconds
  }

  function start() {
    stop()
    firstGetCode.value = false
    isGettingCode.value = true
    timer = setInterval(() => {
      countdown.value -= 1
      if (countdown.value <= 0) stop()
    }, 1000)
  }

  function reset() {
    stop()
    firstGetCode.value = true
  }

  onScopeDispose(stop)

  return {
    firstGetCode,
    isGettingCode,
    countdown,
    /** What the button that asks for a code says. */
    label: computed(() => {
      if (isGettingCode.value) return `${countdown.value}s`
      return firstGetCode.value ? lang('获取验证码') : lang('重新获取')
    }),
    start,
    reset,
  }
}
