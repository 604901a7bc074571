import { launch } from '../../launch'
import { inPage } from '../../pageLengths'
import ContextMenuView from './ContextMenuView.vue'
import type { MenuItem } from './menuItem'

export interface ContextMenuOptions {
  menuTemplate?: MenuItem[]
  /** Gets true exactly when an item was chosen. */
  closeCallback?: (answer?: unknown) => void
  /** It has gone, whatever closed it. */
  closed?: () => void
  /** The message that the menu is for. The menu of one's own opens to the left. */
  data?: { received?: boolean }
}

type Point = Pick<MouseEvent, 'pageX' | 'pageY'>

const rowHeight = 32
const listWidth = 110

/** Where the menu goes: beside the pointer, moved back into the page where it would leave it. */
export function menuPosition(point: Point, items: MenuItem[], isOwnMessage: boolean) {
  const [pageX, pageY] = [inPage(point.pageX), inPage(point.pageY)]
  const { clientWidth, clientHeight } = document.body
  const height = rowHeight * items.filter(item => item.type !== 'separator').length
  const top = pageY + height > clientHeight ? clientHeight - height - 20 : pageY - 10
  if (isOwnMessage) return { top, left: pageX - listWidth }
  return { top, left: pageX + listWidth > clientWidth ? clientWidth - listWidth : pageX + 10 }
}

/** A button that was pressed by keyboard tells no place: its menu opens at its lower edge. */
function placeOf(point: Point): Point {
  const isByKey = point instanceof MouseEvent && !point.pageX && !point.pageY
  const button = isByKey && point.target instanceof Element && point.target.closest('button')
  if (!button) return point
  const { left, bottom } = button.getBoundingClientRect()
  return { pageX: left, pageY: bottom }
}

let discardOpen = () => {}

/** Shows the page's one context menu; an open one goes without a word to its caller. */
export function showContextMenu(
  point: Point,
  { menuTemplate, closeCallback, closed, data }: ContextMenuOptions,
) {
  discardOpen()
  if (!menuTemplate?.length || (menuTemplate.length === 1 && menuTemplate[0]?.type === 'separator')) return

  const props = {
    menuList: menuTemplate,
    place: menuPosition(placeOf(point), menuTemplate, data?.received === false),
    handleClose(answer?: unknown) {
      menu.close()
      closeCallback?.(answer)
    },
  }
  const menu = launch(ContextMenuView, props, { closed })
  discardOpen = menu.close
  return menu
}
