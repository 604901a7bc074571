import { type Component, defineAsyncComponent } from 'vue'
import { systemClock } from '#common/clock'

const mostTries = 3
const pause = 1000

/** A component that is loaded with the first message that needs it. */
export const late = (loader: () => Promise<{ default: Component }>): Component =>
  defineAsyncComponent({
    loader,
    suspensible: false,
    onError(_error, retry, fail, tries) {
      if (tries > mostTries) fail()
      else systemClock.after(tries * pause, retry)
    },
  })
