import { type Ref, onMounted, onScopeDispose } from 'vue'
import type { usePictureView } from './pictureView'

/** The picture fits into the element, however large the window becomes. */
export function useRoomSize(
  room: Readonly<Ref<HTMLElement | null>>,
  { view }: ReturnType<typeof usePictureView>,
) {
  const sizes = new ResizeObserver(() => {
    const { clientWidth: width, clientHeight: height } = room.value!
    view.room = { width, height }
  })
  onMounted(() => sizes.observe(room.value!))
  onScopeDispose(() => sizes.disconnect())
}
