import { needsOwnWindow } from '#main/windows/kindOptions'
import type { Logger } from '#main/types'
import type { Runtime, Window, WindowOptions } from '#runtime/types'

/** Milliseconds. The window that was opened last has yet to draw its page. */
const breather = 2000

/** Keeps one hidden window ready, because making one takes longer than a user likes to wait. */
export function createWindowPool({ windows }: Pick<Runtime, 'windows'>, logger: Logger) {
  let ready: Promise<Window> | undefined
  let timer: NodeJS.Timeout | undefined
  let isEnding = false

  const make = (options: WindowOptions = {}) => windows.create({ ...options, show: false })

  function prepare() {
    ready ??= make()
    ready.catch((error: unknown) => {
      ready = undefined
      logger.error('预创建窗口失败', { error })
    })
  }

  async function takeReady(options: WindowOptions) {
    const taken = ready
    ready = undefined
    const window = await taken?.catch(() => undefined)
    if (!window || window.closed) return undefined
    const { x, y, width, height, title, ...rest } = options
    window.change(rest)
    if (title) window.setTitle(title)
    await window.setBounds({ x, y, width, height })
    return window
  }

  return {
    /** A hidden window with the options. */
    take: async (options: WindowOptions, isFresh: boolean): Promise<Window> =>
      (isFresh || needsOwnWindow(options) ? undefined : await takeReady(options)) ?? make(options),
    /** Once whoever took the last one needs the computer no more. */
    fill() {
      if (ready || isEnding) return
      clearTimeout(timer)
      timer = setTimeout(prepare, breather)
    },
    end() {
      isEnding = true
      clearTimeout(timer)
    },
  }
}
export type WindowPool = ReturnType<typeof createWindowPool>
