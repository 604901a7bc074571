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

const itemMetrics = (isStretch: boolean) =>
  isStretch ? { height: 33, margin: 3 } : { height: 30, margin: 8 }

export function listHeight(count: number, isStretch: boolean) {
  const { height, margin } = itemMetrics(isStretch)
  return count && count * height + (count + 1) * margin
}

function fittingCount(room: number, isStretch: boolean) {
  const { height, margin } = itemMetrics(isStretch)
  return Math.max(0, Math.floor((room - margin) / (height + margin)))
}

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
  const recentHeight = Math.min(recentWanted, room * recentShare)
  const listRoom = Math.max(0, room - listTop) - recentHeight
  const countLimit = Math.min(fittingCount(listRoom, isStretch), entryCount)
  return { countLimit, recentHeight, navHeight: listHeight(countLimit, isStretch) }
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
