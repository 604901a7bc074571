/*
 * Checks that offered actions reach their module's exports by name, with the router as second
 * argument, and that loading waits for a call.
 */
import { expect, it, vi } from 'vitest'
import type { Router } from 'vue-router'
import { frameActions } from '#common/actions/frame'
import { pageActions } from '#common/pageActions'
import { offerWith } from './offer'

it('calls what a module exports under the name of the action, and hands it the router', async () => {
  const router = {} as Router
  const module = { openNavMenu: vi.fn(), switchSpace: vi.fn(), showErrorBox: vi.fn() }
  const load = vi.fn(async () => module)
  offerWith(router)(frameActions, load)
  // Offering alone loads nothing; the call of openNavMenu below does.
  expect(load).not.toHaveBeenCalled()

  const entry = { serviceCode: '1', name: '消息' }
  await pageActions.openNavMenu(entry)
  expect(module.openNavMenu).toHaveBeenCalledExactlyOnceWith(entry, router)
  expect(module.switchSpace).not.toHaveBeenCalled()
})
