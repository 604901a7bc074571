import { computed, reactive, watch } from 'vue'
import type { Point, Size } from '#constant/records'

const smallest = 20
const largest = 1000

/** As large as the room allows, and never larger than the picture is. */
export function fitInto(picture: Size, room: Size): Size {
  const scale = Math.min(1, room.width / picture.width, room.height / picture.height)
  return { width: Math.round(picture.width * scale), height: Math.round(picture.height * scale) }
}

const turnedSize = ({ width, height }: Size, degrees: number): Size =>
  degrees % 180 ? { width: height, height: width } : { width, height }

/** How far the picture's middle can lie from that of the room: a picture that fits stays in the middle. */
const reach = (shown: number, room: number) => Math.max(0, (shown - room) / 2)
const limit = (value: number, most: number) => Math.min(Math.max(value, -most), most)

/** One picture in its room: fitted, enlarged, turned, tiled, moved. */
export function usePictureView() {
  const view = reactive({
    room: { width: 0, height: 0 },
    natural: { width: 0, height: 0 },
    /** What the user has chosen, in percent of the fitted size. */
    exactZoom: 100,
    rotateDeg: 0,
    /** The shorter side fills the room; along the other one it moves. */
    hasFlat: false,
    shift: { x: 0, y: 0 },
  })

  const fitted = computed(() => fitInto(view.natural, view.room))

  /** Percent of the fitted size, as it is shown. */
  const shownZoom = computed(() => {
    if (!view.hasFlat) return view.exactZoom
    const { room } = view
    const { width, height } = turnedSize(fitted.value, view.rotateDeg)
    return 100 * (width > height ? room.height / height : room.width / width)
  })
  /** Before it is turned. */
  const size = computed((): Size => {
    const { width, height } = fitted.value
    const scale = shownZoom.value / 100
    return { width: width * scale, height: height * scale }
  })

  const reaches = () => {
    const shown = turnedSize(size.value, view.rotateDeg)
    return { x: reach(shown.width, view.room.width), y: reach(shown.height, view.room.height) }
  }
  function moveTo({ x, y }: Point) {
    const most = reaches()
    view.shift = { x: limit(x, most.x), y: limit(y, most.y) }
  }

  function fit() {
    Object.assign(view, { exactZoom: 100, hasFlat: false, shift: { x: 0, y: 0 } })
  }

  watch(() => [view.room.width, view.room.height], fit)

  return {
    view,
    fitted,
    fit,
    zoom: computed(() => Math.floor(shownZoom.value)),
    style: computed(() => ({
      width: `${size.value.width}px`,
      height: `${size.value.height}px`,
      transform: `translate(-50%, -50%) translate(${view.shift.x}px, ${view.shift.y}px) rotate(${view.rotateDeg}deg)`,
    })),
    /** Another picture, as it comes. */
    show(natural: Size) {
      Object.assign(view, { natural, rotateDeg: 0 })
      fit()
    },
    zoomBy(percent: number) {
      const next = view.exactZoom + percent
      if (view.hasFlat || Math.floor(next) < smallest || Math.floor(next) > largest) return
      view.exactZoom = next
      moveTo(view.shift)
    },
    rotate() {
      if (view.hasFlat) return
      view.rotateDeg += 90
      moveTo(view.shift)
    },
    /** Tiled, the picture begins at its upper left corner. */
    tile() {
      if (view.hasFlat) {
        view.rotateDeg = 0
        return fit()
      }
      view.hasFlat = true
      moveTo(reaches())
    },
    /** Follows the pointer from where the picture is now. */
    grab() {
      const { x, y } = view.shift
      return (distance: Point) => moveTo({ x: x + distance.x, y: y + distance.y })
    },
  }
}
