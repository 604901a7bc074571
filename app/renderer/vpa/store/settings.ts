import { defineStore } from 'pinia'
import { computed, ref } from 'vue'
import { stopSpeak } from '../facade/speech'
import { getData, setData } from '../util/values'

export type ThemeChoice = 'automatic' | 'light' | 'dark'

const darkSystem = matchMedia('(prefers-color-scheme: dark)')
const isChoice = (value: unknown): value is ThemeChoice =>
  value === 'automatic' || value === 'light' || value === 'dark'

/** What the user has set; it stays over page loads. */
export const useSettings = defineStore('setting', () => {
  /** Under this name since ever, in spite of what it says. */
  const voiceKey = 'voiceOff'
  const voiceOn = ref<'on' | 'off'>(getData(voiceKey) === 'on' ? 'on' : 'off')
  const longPressToSpeak = ref(getData('longPressToSpeak') !== false)
  const appCurrentTheme = ref<ThemeChoice>('automatic')
  const isSystemDark = ref(darkSystem.matches)
  const systemTheme = computed(() => (isSystemDark.value ? 'dark' : 'light'))
  const appTheme = computed(() =>
    appCurrentTheme.value === 'automatic' ? systemTheme.value : appCurrentTheme.value,
  )
  if (getData(voiceKey) === undefined) setData(voiceKey, 'off')

  /** The tenant's, from which the look derives the others. */
  function showAccent(color: string) {
    document.body.setAttribute('theme-type', 'dts')
    document.documentElement.style.setProperty('--plet-color-primary', color)
  }

  function showTheme(theme: string) {
    document.body.classList.toggle('dark', theme === 'dark')
    document.body.classList.toggle('light', theme !== 'dark')
  }

  /** For as long as the page lives. */
  function followSystem() {
    darkSystem.addEventListener('change', () => {
      isSystemDark.value = darkSystem.matches
      if (appCurrentTheme.value === 'automatic') showTheme(appTheme.value)
    })
  }

  return {
    voiceOn,
    longPressToSpeak,
    appCurrentTheme,
    appTheme,
    showAccent,
    setVoice(value: 'on' | 'off') {
      if (value === 'off') stopSpeak()
      voiceOn.value = value
      setData(voiceKey, value)
    },
    setLongPressToSpeak(value: boolean) {
      longPressToSpeak.value = value
      setData('longPressToSpeak', value)
    },
    setAppCurrentTheme(choice: ThemeChoice) {
      appCurrentTheme.value = choice
      setData('appCurrentTheme', choice)
      setData('appTheme', appTheme.value)
      showTheme(appTheme.value)
    },
    /** Panels of the client are light. By itself the assistant looks like what is around it until the user says otherwise. */
    showFirstTheme(isInPanel: boolean, around: ThemeChoice = 'dark') {
      if (isInPanel) return showTheme('light')
      const stored = getData('appCurrentTheme')
      const choice = isChoice(stored) ? stored : stored === undefined ? around : systemTheme.value
      this.setAppCurrentTheme(choice)
      followSystem()
    },
  }
})
