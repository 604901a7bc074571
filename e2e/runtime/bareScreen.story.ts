import { execFileSync } from 'node:child_process'
import { expect, it } from 'vitest'
import { next, onEverySurface, until } from './stage'

onEverySurface(
  stage => {
    it('places, hides and hears its windows through the browser alone', async () => {
      const runtime = await stage().start()
      const bounds = { x: 40, y: 30, width: 344, height: 278 }
      const window = await runtime.windows.create({ page: 'index.html', ...bounds })
      const inner = async () => String(await window.page.evaluate('[innerWidth, innerHeight]'))
      await until(async () => (await inner()) === '344,278')
      expect(window.bounds).toEqual(bounds)
      await until(() => window.focused)

      const second = await runtime.windows.create({ page: 'other.html', show: false, x: 500, y: 100 })
      expect([second.visible, second.focused]).toEqual([false, false])
      expect(await second.page.evaluate('document.visibilityState')).toBe('hidden')
      await second.setBounds({ x: 520 })
      await second.show()
      await until(() => second.focused && !window.focused && second.bounds.x === 520)
      await second.hide()
      expect(await second.page.evaluate('document.visibilityState')).toBe('hidden')
      await window.focus()
      await until(() => window.focused)

      // The user takes it elsewhere, and makes it larger.
      const moved = next(window, 'moved')
      execFileSync('xdotool', ['getactivewindow', 'windowmove', '--sync', '96', '76'])
      await moved
      expect(window.bounds).toEqual({ ...bounds, x: 100, y: 80 })
      for (const state of ['maximized', 'minimized', 'normal'] as const) {
        await window.setState(state)
        await until(() => window.state === state)
      }
      await until(() => window.bounds.x === 100 && window.bounds.width === 344)
    })
  },
  { surfaces: ['screen without native windows'] },
)
