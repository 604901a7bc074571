import { ref } from 'vue'
import { askShell } from '#common/shell'
import type { Bounds } from '#constant/records'
import { inWindow } from '#web/base'

const boxSize = { width: 86, height: 68 }
const fullSize = { width: 550, height: 350 }
const margin = 50

const enlarged = ({ width, height }: typeof boxSize) => ({
  width: Math.round(inWindow(width)),
  height: Math.round(inWindow(height)),
})

/** While the screen is cast its window is a small box, and opens where the user left that. */
export function useFloatBox() {
  const showFloatIcon = ref(false)
  let floatBoxBounds: Partial<Bounds> = {}

  async function setFloatIcon() {
    const size = enlarged(boxSize)
    await askShell('win-setMinimumSize', size)
    const x = floatBoxBounds.x || Math.round(screen.availWidth - margin - size.width)
    const y = floatBoxBounds.y || margin
    await askShell('win-setBounds', { options: { x, y, ...size } })
    await askShell('win-setAlwaysOnTop', { flag: true })
    showFloatIcon.value = true
  }

  async function handleCloseFloatIcon() {
    if (!showFloatIcon.value) return
    const size = enlarged(fullSize)
    const x = Math.round((screen.availWidth - size.width) / 2)
    const y = Math.round((screen.availHeight - size.height) / 2)
    await askShell('win-setBounds', { options: { x, y, ...size } })
    await askShell('win-setAlwaysOnTop', { flag: false })
    showFloatIcon.value = false
  }

  return {
    showFloatIcon,
    setFloatIcon,
    handleCloseFloatIcon,
    /** Only the box's own places count. A window tells of its places a moment late. */
    onMoved({ x, y, width }: Bounds) {
      if (width < enlarged(fullSize).width) floatBoxBounds = { x, y }
    },
  }
}
