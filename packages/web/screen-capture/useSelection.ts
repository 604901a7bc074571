import { computed, ref, shallowRef } from 'vue'
import type { Bounds, Point } from '#constant/records'
import { logger } from '#common/logger'
import { storage } from '#common/storage'
import { followPointer } from '#web/base/followPointer'
import { type Handle, moved, onPage, resized, spanned } from './selection'

/** All displays share one selection: their pages see each other's mark. */
const markKey = 'hasDrag'
const isMarked = () => storage.get(markKey) === 1
const mark = (isSelected: boolean) => storage.set(markKey, Number(isSelected))

const pageSize = () => ({ width: innerWidth, height: innerHeight })
const pointOf = ({ clientX: x, clientY: y }: MouseEvent): Point => onPage({ x, y }, pageSize())

/** The part of the display that the user wants, until the first tool is chosen. */
export function useSelection() {
  const area = shallowRef<Bounds>()
  const isDragging = ref(false)
  /** A click takes the whole display, which has no edges to draw. */
  const isWhole = ref(false)

  function follow(next: (pointer: Point) => Bounds) {
    const move = (event: PointerEvent) => {
      isDragging.value = true
      area.value = next(pointOf(event))
    }
    followPointer(move, () => {
      isDragging.value = false
      if (!area.value?.width && !area.value?.height) area.value = undefined
      mark(Boolean(area.value))
    })
  }

  return {
    area,
    isDragging,
    isWhole,
    isSelected: computed(() => area.value !== undefined && !isDragging.value),

    /** A press on the page: on a handle, within the selection, or where a new one begins. */
    press(event: PointerEvent, handle?: Handle) {
      if (event.button !== 0) return
      const start = pointOf(event)
      const before = area.value
      if (!before) {
        if (isMarked()) return
        logger.info({ message: '绘制截图区域起点', extra: { originX: start.x, originY: start.y } })
        return follow(pointer => spanned(start, pointer))
      }
      if (isWhole.value) return
      if (handle) return follow(pointer => resized(before, handle, pointer))
      const { x, y, width, height } = before
      const isInside = start.x >= x && start.x <= x + width && start.y >= y && start.y <= y + height
      if (!isInside) return
      follow(pointer => moved(before, { x: pointer.x - start.x, y: pointer.y - start.y }, pageSize()))
    },
    click() {
      if (area.value || isMarked()) return
      isWhole.value = true
      area.value = { x: 0, y: 0, ...pageSize() }
      mark(true)
    },
    clear() {
      area.value = undefined
      isWhole.value = false
      mark(false)
    },
  }
}
