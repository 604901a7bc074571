/*
 * Turns presses on a canvas into strokes and texts that can be undone. A stroke is drawn straight
 * into the canvas, and its step holds the pixels from before; a text stays an element over the
 * canvas, and its step is the earlier list of texts. Only genCanvasUrl brings both together, in a
 * copy. Strokes are reckoned in the canvas's own pixels, texts in pixels of the page, and each
 * press takes the ratio anew. While a stroke is under way, press and undo do nothing.
 */
import { type Ref, computed, ref, shallowReactive } from 'vue'
import type { Bounds, Point, Size } from '#constant/records'
import { followPointer } from '#web/base/followPointer'
import { type MosaicStyle, nearEdge } from './mosaic'
import { type Stroke, headLength, strokes } from './strokes'
import { type AnnotationText, paintTexts, placeText } from './texts'
import { type Tool, type ToolSetting, readToolSettings, sizes } from './toolSettings'

export interface AnnotationOptions {
  colours: readonly string[]
  mosaic: MosaicStyle
  /** Keeps the settings for the next time. */
  kept?: { read(): unknown; write(settings: unknown): void }
  /** Somebody is about to write. */
  onText?(): void
}

/** What the last step has changed, as it was before. */
type Step = { pixels: ImageData; at: Point } | { texts: AnnotationText[] }

const textGrowth = 7

function copyOf(canvas: HTMLCanvasElement) {
  const copy = document.createElement('canvas')
  copy.width = canvas.width
  copy.height = canvas.height
  // The first call fixes how the context is kept; later calls get the same one. Its pixels are
  // read back for mosaic blocks and for steps.
  copy.getContext('2d', { willReadFrequently: true })!.drawImage(canvas, 0, 0)
  return copy
}

/** The smallest rectangle around the points and so much more, within the picture. */
function areaAround(points: readonly Point[], margin: number, picture: Size): Bounds | undefined {
  const [xs, ys] = [points.map(({ x }) => x), points.map(({ y }) => y)]
  // Rounded outwards, so that no half-covered pixel is missed. With points from 5 to 40 and a
  // margin of 10, x is 0 rather than -5 and the width 50.
  const x = Math.max(0, Math.floor(Math.min(...xs) - margin))
  const y = Math.max(0, Math.floor(Math.min(...ys) - margin))
  const width = Math.min(picture.width, Math.ceil(Math.max(...xs) + margin)) - x
  const height = Math.min(picture.height, Math.ceil(Math.max(...ys) + margin)) - y
  return width > 0 && height > 0 ? { x, y, width, height } : undefined
}

/** Draws on the picture that a canvas holds. The canvas may be shown in another size than its own. */
export function useAnnotation(canvas: Readonly<Ref<HTMLCanvasElement | null>>, options: AnnotationOptions) {
  const { colours, mosaic, kept } = options
  const settings = ref(readToolSettings(kept?.read(), colours.length))
  const tool = ref<Tool>()
  const texts = ref<AnnotationText[]>([])
  const steps = shallowReactive<Step[]>([])
  const isEditingText = computed(() => texts.value.some(({ isEdited }) => isEdited))
  // It only counts up, through undo and resetView too, so no id comes twice.
  let lastText = 0
  let isDrawing = false

  // The entry itself and no copy: what change assigns to it lands in settings.
  const setting = computed(() => tool.value && settings.value[tool.value])
  const colourOf = ({ colorIndex }: ToolSetting) => colours[colorIndex] ?? colours[0]!
  const sizeOf = ({ sizeIndex }: ToolSetting) => sizes[sizeIndex] ?? sizes[0]

  /** In the canvas's own pixels. */
  function pointOf({ clientX, clientY }: MouseEvent, element: HTMLCanvasElement): Point {
    const { left, top, width, height } = element.getBoundingClientRect()
    return {
      x: ((clientX - left) * element.width) / width,
      y: ((clientY - top) * element.height) / height,
    }
  }

  function addText(point: Point, chosen: ToolSetting, { width, height }: Size) {
    // the press only ends the text before
    if (isEditingText.value) return
    // Copies, since texts are edited in place; taken before the new one joins, so that undo
    // removes it.
    steps.push({ texts: texts.value.map(text => ({ ...text })) })
    const fontSize = textGrowth * sizeOf(chosen)
    const place = placeText(point, fontSize, { width, height })
    texts.value.push({
      ...place,
      id: ++lastText,
      text: '',
      fontSize,
      colour: colourOf(chosen),
      isEdited: true,
    })
    options.onText?.()
  }

  function startStroke(event: PointerEvent, name: Exclude<Tool, 'text'>, element: HTMLCanvasElement) {
    const pen = element.getContext('2d')!
    const scale = element.width / element.offsetWidth
    const chosen = settings.value[name]
    const start = pointOf(event, element)
    // Must come before the call of strokes[name], for a mosaic covers its first block at once.
    const before = copyOf(element)
    const points = [start]
    Object.assign(pen, {
      lineWidth: sizeOf(chosen) * scale,
      strokeStyle: colourOf(chosen),
      fillStyle: colourOf(chosen),
      lineJoin: name === 'graffiti' ? 'round' : 'miter',
      lineCap: name === 'graffiti' ? 'round' : 'butt',
    })
    const { sizeIndex } = chosen
    const follow = strokes[name]({ pen, before, start, scale, sizeIndex, mosaic } satisfies Stroke)

    const move = (moved: PointerEvent) => {
      // The browser joins quick moves into one event; the single ones keep a fast line from
      // getting corners. Where an event brings none, its own place counts.
      const trail = moved.getCoalescedEvents().map(each => pointOf(each, element))
      if (!trail.length) trail.push(pointOf(moved, element))
      points.push(...trail)
      follow(trail)
    }
    const end = () => {
      isDrawing = false
      // How far a stroke may reach past its points: a whole block and the jump to the lower edge,
      // or an arrow's head beyond the tip. An arrow of width 6 at scale 2 gets (20 + 6) * 2 = 52
      // canvas pixels.
      const beyond = name === 'mosaic' ? mosaic.side * (sizeIndex + 1) + nearEdge : 2 * headLength
      const margin = (beyond + sizeOf(chosen)) * scale
      // A press without a move leaves a mark only with the mosaic, so the others need no step.
      const hasDrawn = points.length > 1 || name === 'mosaic'
      const area = hasDrawn && areaAround(points, margin, element)
      if (!area) return
      const { x, y, width, height } = area
      steps.push({ pixels: before.getContext('2d')!.getImageData(x, y, width, height), at: { x, y } })
    }
    isDrawing = true
    followPointer(move, end)
  }

  return {
    tool,
    texts,
    setting,
    colours,
    isEditingText,
    canUndo: computed(() => steps.length > 0),

    choose: (name: Tool | undefined) => void (tool.value = name),
    change(part: Partial<ToolSetting>) {
      if (!setting.value) return
      Object.assign(setting.value, part)
      kept?.write(settings.value)
    },

    /** A press on the canvas. */
    press(event: PointerEvent) {
      const element = canvas.value
      if (!element || !tool.value || event.button !== 0 || isDrawing) return
      if (tool.value !== 'text') return startStroke(event, tool.value, element)
      const { x, y } = pointOf(event, element)
      // Back to pixels of the page, in which texts are placed: 60 in a canvas twice as wide as its
      // element becomes 30.
      const scale = element.width / element.offsetWidth
      const size = { width: element.offsetWidth, height: element.offsetHeight }
      addText({ x: x / scale, y: y / scale }, settings.value.text, size)
    },

    /** Nobody wants an empty text. */
    endText(text: AnnotationText) {
      text.isEdited = false
      if (!text.text.trim()) texts.value = texts.value.filter(({ id }) => id !== text.id)
    },

    undo() {
      // The stroke under way has no step yet, so an older one would be taken back beneath it.
      if (isDrawing) return
      const step = steps.pop()
      if (!step) return
      // texts that come back are new elements, which begin with what they said then
      if ('texts' in step)
        texts.value = step.texts.map(text => ({ ...text, id: ++lastText, isEdited: false }))
      else canvas.value?.getContext('2d')?.putImageData(step.pixels, step.at.x, step.at.y)
    },

    /** The picture with all that was drawn and written. Here both can still be changed: it may not get anywhere. */
    genCanvasUrl(format: 'png' | 'jpeg' = 'png') {
      const element = canvas.value!
      const whole = copyOf(element)
      // Read from the page and not from texts, for the line breaks exist only there. The canvas
      // must be mounted, with the written texts inside its parent.
      const written = element.parentElement!.querySelectorAll<HTMLElement>('.input-area')
      const pen = whole.getContext('2d')!
      paintTexts(pen, element, written)
      // a format that knows no transparent parts would have them black
      if (format === 'jpeg') {
        Object.assign(pen, { globalCompositeOperation: 'destination-over', fillStyle: '#fff' })
        pen.fillRect(0, 0, whole.width, whole.height)
      }
      return whole.toDataURL(`image/${format}`, 0.95)
    },

    /** For another picture. Settings that are not kept begin anew. */
    resetView(first?: Tool) {
      texts.value = []
      // The pixels in them belong to the former picture. The canvas itself is left as it is.
      steps.length = 0
      tool.value = first
      if (!kept) settings.value = readToolSettings(undefined, colours.length)
    },
  }
}
export type Annotation = ReturnType<typeof useAnnotation>
