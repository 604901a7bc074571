import { onBeforeUnmount, ref } from 'vue'

/** In ms after the beginning. Then it waits for the answer. */
const steps = [
  [500, 15],
  [1300, 30],
  [2500, 50],
] as const
const last = 666

/** How far a summary is on its way, as far as anybody can know. */
export function useProgress() {
  const progress = ref(100)
  let timers: ReturnType<typeof setTimeout>[] = []
  const drop = () => timers.forEach(clearTimeout)
  onBeforeUnmount(drop)
  const plan = (delay: number, value: number) => setTimeout(() => (progress.value = value), delay)
  return {
    progress,
    begin() {
      drop()
      progress.value = 0
      timers = steps.map(([delay, value]) => plan(delay, value))
    },
    /** The bar reaches its end before it goes. */
    finish() {
      if (progress.value >= 99) return
      drop()
      progress.value = 99.99
      timers = [plan(last, 100)]
    },
  }
}
