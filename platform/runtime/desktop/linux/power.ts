/*
 * Tells sleep, shutdown, screen lock and power source as events, and keeps the screen or system
 * awake on request. The session bus brings the lock signals and the system bus the others. The
 * lock and the power source are remembered, so that their events go out only on a change. Idle
 * time comes from the X server instead.
 */
import type { Bus, Service } from '#runtime/desktop/linux/bus'
import type { XServer } from '#runtime/desktop/linux/xserver'
import { Emitter } from '#runtime/emitter'
import type { Power } from '#runtime/types'

const sessions = 'org.freedesktop.login1.Manager'
const batteries: Service = {
  name: 'org.freedesktop.UPower',
  path: '/org/freedesktop/UPower',
  face: 'org.freedesktop.UPower',
}
/** Desktops tell a locked screen in one of these ways. */
const lockFaces = ['org.freedesktop.ScreenSaver', 'org.gnome.ScreenSaver', 'org.cinnamon.ScreenSaver']
const sleepGuards: Record<'screen' | 'system', Service> = {
  screen: {
    name: 'org.freedesktop.ScreenSaver',
    path: '/org/freedesktop/ScreenSaver',
    face: 'org.freedesktop.ScreenSaver',
  },
  system: {
    name: 'org.freedesktop.PowerManagement',
    path: '/org/freedesktop/PowerManagement/Inhibit',
    face: 'org.freedesktop.PowerManagement.Inhibit',
  },
}

interface ScreenSaver {
  QueryInfo(window: number, done: (error: Error | null, found: { idle: number }) => boolean): void
}

export class LinuxPower
  extends Emitter<{
    suspend: []
    resume: []
    lock: []
    unlock: []
    mains: []
    battery: []
    shutdown: []
  }>
  implements Power
{
  #onBattery = false
  #locked = false

  /** Buses that this machine lacks tell nothing; the rest goes on. */
  constructor(
    private readonly x: XServer,
    private readonly session: () => Promise<Bus>,
    system: () => Promise<Bus>,
  ) {
    super()
    session().then(
      bus => {
        for (const face of lockFaces)
          bus.listen(face, 'ActiveChanged', ([on]) => this.#setLocked(on === true))
      },
      () => {},
    )
    system().then(
      bus => this.#watchSystem(bus),
      () => {},
    )
  }

  #setLocked(locked: boolean) {
    // A desktop may tell one lock under several faces; the repeats end here.
    if (locked === this.#locked) return
    this.#locked = locked
    this.emit(locked ? 'lock' : 'unlock')
  }

  #watchSystem(bus: Bus) {
    // The signal comes twice, with true before the sleep and with false after waking.
    bus.listen(sessions, 'PrepareForSleep', ([begins]) => this.emit(begins ? 'suspend' : 'resume'))
    bus.listen(sessions, 'PrepareForShutdown', ([begins]) => {
      if (begins) this.emit('shutdown')
    })
    const read = async () => {
      // The value is read anew rather than taken from the signal. The field starts as false, so a
      // first reading on battery emits battery, while one on mains emits nothing.
      const onBattery = (await bus.get(batteries, 'OnBattery')) === true
      if (onBattery === this.#onBattery) return
      this.#onBattery = onBattery
      this.emit(onBattery ? 'battery' : 'mains')
    }
    bus.listen('org.freedesktop.DBus.Properties', 'PropertiesChanged', ([face]) => {
      // Many services share this signal, so the face it names decides.
      if (face === batteries.face) void read().catch(() => {})
    })
    // Machines without a battery may lack the service.
    void read().catch(() => {})
  }

  async idleTime() {
    const { x } = this
    const saver = await x.extension<ScreenSaver>('screen-saver')
    const { idle } = await x.ask<{ idle: number }>(done => saver.QueryInfo(x.root, done))
    // From milliseconds to whole seconds: 61900 gives 61.
    return Math.floor(idle / 1000)
  }

  onBattery() {
    return this.#onBattery
  }

  keepAwake(what: 'screen' | 'system') {
    const guard = sleepGuards[what]
    const held = this.session().then(async bus => {
      // The service hands out a cookie for each hold and wants the same one back to end it.
      const [cookie] = await bus.call(guard, 'Inhibit', ['ss', 'Korvane', what])
      return () => bus.call(guard, 'UnInhibit', ['u', cookie])
    })
    const warn = (error: Error) => process.emitWarning(error)
    held.catch(warn)
    // A release waits for a hold that is still under way, so an early one is not lost. A failed
    // hold was already warned of, so the last catch stays silent.
    return () => void held.then(release => release().catch(warn)).catch(() => {})
  }
}
