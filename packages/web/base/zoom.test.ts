import { expect, it, vi } from 'vitest'
import { fakeShell } from '#common/testing/fakeShell'
import { applyZoomFactor } from './zoom'

const defaultSize = { width: 1050, height: 630 }

it('zooms the page, and the first time also a window that the user cannot resize', async () => {
  const shell = fakeShell({
    'browser.zoomFactor': () => undefined,
    'win-isResizable': () => false,
    'win-setBounds': async () => undefined,
  })
  Object.assign(globalThis, shell)
  vi.stubGlobal('screen', { availWidth: 1280, availHeight: 800 })
  await applyZoomFactor({ zoomFactor: '1.25', defaultSize })
  await applyZoomFactor({ zoomFactor: '', defaultSize })
  expect(shell.calls.map(({ name, args }) => [name, ...args])).toEqual([
    ['browser.zoomFactor', null, { zoomFactor: 1.25 }],
    ['win-isResizable'],
    ['win-setBounds', { options: { width: 1280, height: 788 } }],
    ['browser.zoomFactor', null, { zoomFactor: 1 }],
  ])
})
