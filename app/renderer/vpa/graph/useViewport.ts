import { computed, ref } from 'vue'
import type { Point } from './layout'

const [least, most] = [0.2, 5]

/** Moves and zooms a drawing. The wheel zooms only after a click into it, so that a list scrolls past it. */
export function useViewport() {
  const zoom = ref(1)
  const shift = ref<Point>({ x: 0, y: 0 })
  const isActive = ref(false)
  return {
    zoom,
    isActive,
    transform: computed(() => `translate(${shift.value.x} ${shift.value.y}) scale(${zoom.value})`),
    /** Shows a part of the drawing from its middle. */
    reset(scale: number, { x, y }: Point) {
      zoom.value = Math.min(Math.max(scale, least), 1)
      shift.value = { x: -x * zoom.value, y: -y * zoom.value }
    },
    move(dx: number, dy: number) {
      shift.value = { x: shift.value.x + dx, y: shift.value.y + dy }
    },
    wheel(event: WheelEvent) {
      if (!isActive.value) return
      event.preventDefault()
      zoom.value = Math.min(Math.max(zoom.value * (event.deltaY < 0 ? 1.1 : 1 / 1.1), least), most)
    },
  }
}
