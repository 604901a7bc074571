import { onBeforeUnmount } from 'vue'
import { addEvent, execEvent, removeEvent } from '../../facade/events'
import { mobileClient } from '../../mobile/client'
import { useSettings } from '../../store/settings'

/** In ms: an answer that nobody reads aloud is read by then. */
const pause = 1000

/** The robot has asked back. On a phone one answers without touching anything, as soon as the question was heard. */
export function useBackAndForth(listen: () => void) {
  if (!mobileClient()) return
  const settings = useSettings()
  let isAsked = false
  const heard = () => {
    if (isAsked && !settings.longPressToSpeak) listen()
    isAsked = false
  }
  function follow(isOpen: unknown) {
    isAsked = isOpen === true
    if (isAsked && settings.voiceOn !== 'on') setTimeout(() => execEvent('speakCallback'), pause)
  }
  addEvent('setMicOpen', follow)
  addEvent('speakCallback', heard)
  onBeforeUnmount(() => {
    removeEvent('setMicOpen', follow)
    removeEvent('speakCallback', heard)
  })
}
