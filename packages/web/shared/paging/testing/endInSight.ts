import { vi } from 'vitest'

/** A page in which the end of each list can be seen, as long as `isInSight` says so. */
export function stubEndInSight(isInSight = () => true) {
  vi.stubGlobal(
    'IntersectionObserver',
    class {
      private isOn = false
      constructor(private readonly tell: (entries: object[]) => void) {}
      observe() {
        this.isOn = true
        void Promise.resolve().then(() => this.isOn && this.tell([{ isIntersecting: isInSight() }]))
      }
      disconnect() {
        this.isOn = false
      }
    },
  )
}
