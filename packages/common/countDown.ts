import { type Clock, systemClock } from './clock'
import { $eventbus } from './eventbus'

const halfAnHour = 1_800_000

/** Closes a page that has been in the background for half an hour. Each page owns one. */
export class CountDown {
  #cancel: (() => void) | undefined

  constructor(private readonly clock: Clock = systemClock) {}

  startCountDown(routeName: string) {
    this.#cancel ??= this.clock.after(halfAnHour, () => {
      this.#cancel = undefined
      $eventbus.$emit('onDestroyComponent', routeName)
    })
  }

  clearTimerTask() {
    this.#cancel?.()
    this.#cancel = undefined
  }
}
