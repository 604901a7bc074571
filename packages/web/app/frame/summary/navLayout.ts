import { nextTick, onBeforeUnmount, ref } from 'vue'

const topBarHeight = 44
/** Between the top of the bar and its first entry. */
const listTop = 4
/** The most that the recently used entries take of the room above the settings menu. */
const recentShare = 0.4
const mostRepeats = 4

interface Bar {
  isStretch: boolean
  /** All entries of the main list, whether they fit or not. */
  entryCount: number
  /** What the recently used entries ask for; 0 without any. */
  recentWanted: number
}

interface ItemMetrics {
  height: number
  margin: number
}
const narrow: ItemMetrics = { height: 30, margin: 8 }
const itemMetrics = (isStretch: boolean) => (isStretch ? { height: 33, margin: 3 } : narrow)
const recentMetrics = (isStretch: boolean) => (isStretch ? { height: 32, margin: 3 } : narrow)

const listHeight = (count: number, { height, margin }: ItemMetrics) =>
  count && count * height + (count + 1) * margin

const fittingCount = (room: number, { height, margin }: ItemMetrics) =>
  Math.max(0, Math.floor((room - margin) / (height + margin)))

/** A line and, in the wide bar, the title. */
const recentHead = (isStretch: boolean) => (isStretch ? 26 : 1)

/** What so many recently used entries ask for; without any, nothing shows. */
export const recentHeight = (count: number, isStretch: boolean) =>
  count && recentHead(isStretch) + listHeight(count, recentMetrics(isStretch))

/** How many of them fit. */
export const recentPlaces = (height: number, isStretch: boolean) =>
  fittingCount(height - recentHead(isStretch), recentMetrics(isStretch))

/** The settings menu's height before it has been drawn. */
export function expectedSettingHeight(entryCount: number, isStretch: boolean, hasLine: boolean) {
  const { height, margin } = itemMetrics(isStretch)
  return 10 + (isStretch ? 10 : 0) + (hasLine ? 1 : 0) + entryCount * (height + margin)
}

/** Shares the bar's height among its sections. `countLimit` counts the places for entries, "more" included. */
export function layOut(
  bodyHeight: number,
  settingHeight: number,
  { isStretch, entryCount, recentWanted }: Bar,
) {
  const room = Math.max(0, bodyHeight - topBarHeight - settingHeight)
  const metrics = itemMetrics(isStretch)
  const recent = Math.min(recentWanted, room * recentShare)
  const listRoom = Math.max(0, room - listTop) - recent
  const countLimit = Math.min(fittingCount(listRoom, metrics), entryCount)
  return { countLimit, recentHeight: recent, navHeight: listHeight(countLimit, metrics) }
}

/** The page's own frames, after what changed has been drawn. */
function afterDrawing(run: () => void) {
  let frame = 0
  let isWanted = true
  void nextTick(() => {
    if (isWanted) frame = requestAnimationFrame(run)
  })
  return () => {
    isWanted = false
    cancelAnimationFrame(frame)
  }
}

/** Keeps the layout right. It is worked out again while the settings menu still changes its height. */
export function useNavLayout(
  bar: () => Bar,
  settingHeight: () => number,
  { bodyHeight = () => document.body.clientHeight, after = afterDrawing } = {},
) {
  const layout = ref(layOut(bodyHeight(), settingHeight(), bar()))
  let lastHeight = -1
  let repeats = 0
  let cancel = () => {}

  function pass() {
    const height = settingHeight()
    layout.value = layOut(bodyHeight(), height, bar())
    const isSettled = height === lastHeight || repeats >= mostRepeats
    lastHeight = height
    repeats = isSettled ? 0 : repeats + 1
    if (!isSettled) scheduleCountLimit()
  }

  /** With `reset` the settings menu counts as changed. */
  function scheduleCountLimit(reset = false) {
    if (reset) [lastHeight, repeats] = [-1, 0]
    cancel()
    cancel = after(pass)
  }

  onBeforeUnmount(() => cancel())
  return { layout, scheduleCountLimit }
}
