/*
 * Runs `useCast` in an effect scope against a faked shell and checks the answer to a request that
 * comes during a cast.
 */
import { createPinia, setActivePinia } from 'pinia'
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { type EffectScope, effectScope } from 'vue'
import { fakeShell } from '#common/testing/fakeShell'
import { connectStore } from '#web/base'
import { useCast } from './useCast'

let scope: EffectScope
afterEach(() => {
  scope.stop()
  vi.unstubAllGlobals()
})

let ask: (request: object) => void
const answered = vi.fn()
beforeEach(() => {
  const shell = fakeShell({
    'bjcast-initialize': () => {},
    'cli-command-result': answered,
    'emit-main': () => {},
    'win-show': () => {},
  })
  Object.assign(shell.korvane, {
    context: { getContextData: async () => undefined },
    dataSync: {
      receive(channel: string, run: typeof ask) {
        // Catches the handler for incoming requests, so that the test can send one as the shell
        // would.
        if (channel === 'dataSync.webPageInfo') ask = run
        return () => {}
      },
    },
  })
  vi.stubGlobal('korvane', shell.korvane)
  vi.stubGlobal('renderer', shell.renderer)
  setActivePinia(createPinia())
  connectStore()
  scope = effectScope()
})

it('tells a program at once that wants a cast while another one runs', async () => {
  const { isCasting } = scope.run(() => useCast())!
  // Set by hand, as no receiver takes part.
  isCasting.value = true
  ask({ code: '123456', isAuto: 1, requestId: 'r1' })
  // The answer comes late, because the request is handled only after the context data has been
  // awaited.
  await vi.waitFor(() =>
    expect(answered).toHaveBeenCalledWith({ ok: false, error: '投屏中', requestId: 'r1' }),
  )
})
