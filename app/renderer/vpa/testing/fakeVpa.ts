import { createPinia, setActivePinia } from 'pinia'
import { vi } from 'vitest'
import * as vpa from '../facade'
import { type Vpa, vpaKey } from '../facade/useVpa'
import { resetShared } from '../shared'

/** For `mount`: a card with a conversation of its own, and what it does to its surroundings recorded. */
export function cardSurroundings(own: Partial<Vpa> = {}) {
  const pinia = createPinia()
  setActivePinia(pinia)
  resetShared()
  const fake: Vpa = {
    ...vpa,
    sendMessage: vi.fn(() => true),
    notify: vi.fn(),
    openPage: vi.fn(),
    request: vi.fn(async () => ({})),
    startSpeak: vi.fn(),
    stopSpeak: vi.fn(),
    ...own,
  }
  return { vpa: fake, global: { plugins: [pinia], provide: { [vpaKey as symbol]: fake } } }
}
