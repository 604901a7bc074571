/*
 * Passes on the host's power events and remembers whether the machine runs on battery. A supply
 * event says only that something may have changed, so it leads to a new look, which emits nothing
 * if the state is the same.
 */
import type { Host } from '#runtime/desktop/host/host'
import { Emitter } from '#runtime/emitter'
import type { Power } from '#runtime/types'

export interface PowerParts {
  idleTime: Power['idleTime']
  keepAwake: Power['keepAwake']
  isOnBattery(): Promise<boolean>
}

export class HostPower
  extends Emitter<{ suspend: []; resume: []; lock: []; unlock: []; mains: []; battery: []; shutdown: [] }>
  implements Power
{
  readonly idleTime
  readonly keepAwake
  #onBattery = false

  constructor(host: Host, { idleTime, keepAwake, isOnBattery }: PowerParts) {
    super()
    this.idleTime = idleTime
    this.keepAwake = keepAwake
    const look = async () => {
      const onBattery = await isOnBattery()
      if (onBattery === this.#onBattery) return
      this.#onBattery = onBattery
      this.emit(onBattery ? 'battery' : 'mains')
    }
    const lookSoon = () => void look().catch((error: Error) => process.emitWarning(error))
    host.on('power', event => this.emit(event))
    host.on('supply', lookSoon)
    // The state starts as false, so this first look emits 'battery' on a machine that runs on it.
    lookSoon()
  }

  onBattery() {
    return this.#onBattery
  }
}
