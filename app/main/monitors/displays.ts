import type { Shell } from '#main/types'
import type { Display } from '#runtime/types'

/** A display that is plugged in or out tells itself in several steps. */
const settleTime = 5000

/** Tells the pages that displays have come or gone. */
export function watchDisplays({ runtime, bus, loggers }: Pick<Shell, 'runtime' | 'bus' | 'loggers'>) {
  const { screens } = runtime.desktop
  let timer: NodeJS.Timeout | undefined
  let told = ''

  function tellLater(display: Display, change: 'add' | 'remove') {
    clearTimeout(timer)
    timer = setTimeout(() => {
      const pair = `${display.id} ${change}`
      if (pair === told) return
      told = pair
      bus.emit('display-changed', display)
    }, settleTime).unref()
  }

  screens.on('added', display => {
    loggers.logger.info('新的显示器添加', { id: display.id, bounds: display.bounds })
    tellLater(display, 'add')
  })
  screens.on('removed', display => {
    loggers.logger.info('显示器被移除', { id: display.id, bounds: display.bounds })
    tellLater(display, 'remove')
  })
}
