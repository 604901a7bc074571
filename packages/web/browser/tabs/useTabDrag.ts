import Sortable from 'sortablejs'
import { onBeforeUnmount, onMounted, onScopeDispose } from 'vue'
import { copyOf, fieldsOf, fromJson, numberIn } from '#common/json'
import { logger } from '#common/logger'
import { askShell, bridge, hearShell } from '#common/shell'
import { pictures } from '#web/base'
import { receiveTabs } from './movedTabs'
import { quietly } from './quietly'
import type { TabItem } from './tabItem'
import { offset, type TabStrip } from './useTabs'

/**
 * The drag may end over any page, which can read what it carries: two page ids. The tab's record, with a signed address
 * perhaps, goes from strip to strip by message.
 */
const dragType = 'application/x-browser-tab'

/** Another window may take the tab after the drag has ended here, and the end never says so. */
const takingTime = 200

/** Sorts the tabs of a window, pulls them out into one of their own, and takes those of other windows. */
export function useTabDrag(row: () => HTMLElement | null, strip: TabStrip) {
  const { tabItems, activeIndex, tabOf, moveToNewWindow, pushTabItem } = strip
  const ownId = bridge()?.browserInfo.webContentsId ?? 0
  const picture = new Image()
  let dragged: TabItem | undefined
  let startY = 0
  let after: Node | null = null
  /** Dropped on another strip, and dropped here. */
  const leaving = new Set<number>()
  const coming = new Set<number>()

  function sort(from: number, to: number) {
    const active = tabItems.value[activeIndex.value]
    const [moved] = tabItems.value.splice(from, 1)
    if (moved) tabItems.value.splice(to, 0, moved)
    activeIndex.value = tabItems.value.findIndex(tab => tab === active)
  }

  async function pullOut(tab: TabItem, distance: number) {
    if (tabItems.value.length < 2 || distance < offset.y) return
    await new Promise(done => setTimeout(done, takingTime))
    if (!tab.webContentsId || leaving.delete(tab.webContentsId) || !tabOf(tab.webContentsId)) return
    logger.info({ message: 'Drag onNativeDrag dragData', extra: { webContentsId: tab.webContentsId } })
    await moveToNewWindow(tab)
  }

  /** Sortable keeps the end of a drag to itself. */
  const listeners = {
    dragstart: ({ screenY }: DragEvent) => void (startY = screenY),
    dragend({ screenY }: DragEvent) {
      const tab = dragged
      dragged = undefined
      if (tab) void pullOut(tab, Math.abs(screenY - startY))
    },
  }

  let sortable: Sortable | undefined
  onMounted(() => {
    const box = row()!
    for (const [name, listener] of Object.entries(listeners)) {
      box.addEventListener(name, listener as EventListener, true)
    }
    sortable = Sortable.create(box, {
      group: 'browserwindow',
      draggable: '.tab',
      handle: '.handle',
      swapThreshold: 0.26,
      animation: 150,
      ghostClass: 'dragged',
      onChoose({ oldDraggableIndex = -1 }) {
        leaving.clear()
        dragged = tabItems.value[oldDraggableIndex]
        picture.src = dragged?.snapshot || pictures.logo
      },
      onUnchoose: () => void (dragged = undefined),
      setData(transfer) {
        transfer.setData(dragType, JSON.stringify({ from: ownId, tab: dragged?.webContentsId }))
        transfer.setDragImage(picture, 0, 0)
      },
      onStart: ({ item }) => void (after = item.nextSibling),
      onEnd({ item, oldDraggableIndex = -1, newDraggableIndex = -1 }) {
        // The order is the data's: the element goes back to where the framework knows it.
        box.insertBefore(item, after)
        if (oldDraggableIndex !== newDraggableIndex) sort(oldDraggableIndex, newDraggableIndex)
      },
    })
  })
  onBeforeUnmount(() => sortable?.destroy())

  const isTab = ({ dataTransfer }: DragEvent) => !dragged && dataTransfer?.types.includes(dragType)
  const allowDrop = (event: DragEvent) => void (isTab(event) && event.preventDefault())
  function drop(event: DragEvent) {
    if (!isTab(event)) return
    event.preventDefault()
    const { from, tab } = fieldsOf(fromJson(event.dataTransfer!.getData(dragType)))
    const [page, webContentsId] = [numberIn(from), numberIn(tab)]
    if (!page || !webContentsId || page === ownId) return
    coming.add(webContentsId)
    bridge()?.sendTo(page, 'browser.tabDropped', { webContentsId, page: ownId })
  }
  document.addEventListener('dragover', allowDrop)
  document.addEventListener('drop', drop)

  receiveTabs(async tab => {
    const id = tab.webContentsId ?? 0
    const isHere =
      !coming.delete(id) ||
      (await quietly(askShell('browser.moveTabToExistBrowserWindow', id, { offset }), '移动标签页失败'))
    if (isHere) await pushTabItem(tab)
  })
  const endHearing = hearShell({
    'browser.tabDropped'({ webContentsId, page }) {
      const tab = tabOf(webContentsId)
      if (!tab) return
      leaving.add(webContentsId)
      bridge()?.sendTo(page, 'browser.onlyAddTabTitle', copyOf({ ...tab }))
    },
  })
  onScopeDispose(() => {
    endHearing()
    document.removeEventListener('dragover', allowDrop)
    document.removeEventListener('drop', drop)
  })
}
