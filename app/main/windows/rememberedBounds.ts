import { BrowserMode } from '#constant/browserKinds'
import type { Bounds } from '#constant/records'
import { reachable } from '#main/windows/placement'
import type { Configuration, Logger } from '#main/types'
import type { Screens, Window } from '#runtime/types'

interface Saved extends Bounds {
  maximize: boolean
  /** Among which displays it stood there. */
  displays?: string
}

const isSaved = (value: unknown): value is Saved =>
  typeof value === 'object' &&
  value !== null &&
  ['x', 'y', 'width', 'height'].every(name => Number.isFinite((value as Record<string, unknown>)[name]))

/** In the preferences: the main window opens in the place of the last time, for the user who comes back to it. */
export const returnKey = 'returns'

/** Moving and resizing come in steps; the last of them counts. */
const restingTime = 2000

interface Parts {
  window: Window
  /** By which the place is found again: windows of one kind share it. */
  key: string
  modes: number
  configuration: Configuration
  screens: Pick<Screens, 'all'>
  logger: Logger
}

/** Remembers where a window stands, and brings it back there. */
export function createBoundsMemory({ window, key, modes, configuration, screens, logger }: Parts) {
  let timer: NodeJS.Timeout | undefined
  let listening: (() => void)[] = []
  let isOn = false
  const displaysNow = () => JSON.stringify(screens.all().map(({ bounds }) => bounds))
  /** For which the place on this run was chosen. */
  let displays = displaysNow()

  async function write() {
    clearTimeout(timer)
    timer = undefined
    const { x, y, width, height } = window.normalBounds
    displays = displaysNow()
    const saved: Saved = { x, y, width, height, maximize: window.shownState === 'maximized', displays }
    try {
      await configuration.set(key, saved)
    } catch (error) {
      logger.error('保存窗口位置失败', { key, error })
    }
  }
  const writeLater = () => {
    clearTimeout(timer)
    timer = setTimeout(() => void write(), restingTime)
  }

  /** Answers whether it has a place to come back to. */
  async function restore() {
    const saved = configuration.get(key)
    if (!isSaved(saved)) return false
    const { x, y, width, height, maximize } = saved
    if (modes & BrowserMode.ResetAll) {
      // earlier clients have noted none: what fits on no display was left on another one
      const fits = screens.all().some(({ bounds }) => width <= bounds.width && height <= bounds.height)
      const isElsewhere = saved.displays ? saved.displays !== displaysNow() : !fits
      await window.setBounds(reachable({ x, y, width, height }, screens.all(), isElsewhere))
    }
    if (maximize) await window.setState('maximized')
    return true
  }

  return {
    restore,
    /** A display may have gone, or become smaller, while the window was hidden. */
    async comeWithinReach() {
      const isElsewhere = displays !== displaysNow()
      displays = displaysNow()
      const place = reachable(window.normalBounds, screens.all(), isElsewhere)
      if (place !== window.normalBounds) await window.setBounds(place)
    },
    /** Now, and from now on. */
    async begin() {
      if (!(modes & (BrowserMode.ResetAll | BrowserMode.ResetMaximize)) || isOn) return false
      isOn = true
      const isBack = await restore()
      if (!isOn) return isBack
      listening = [
        window.on('move', writeLater),
        window.on('resize', writeLater),
        window.on('state', writeLater),
        window.once('closed', () => timer && void write()),
      ]
      return isBack
    },
    end() {
      isOn = false
      if (!listening.length) return
      listening.forEach(stop => stop())
      listening = []
      void write()
    },
    save() {
      if (listening.length) void write()
    },
  }
}
export type BoundsMemory = ReturnType<typeof createBoundsMemory>
