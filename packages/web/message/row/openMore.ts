/*
 * Works out where a message's full menu goes and which side it opens to, then leaves the drawing
 * to the message's content handle.
 */
import type { IMMessage } from '#im/cache/messages/message'
import { type MenuItem, inPage, inWindow, pageRect, pageSize } from '#web/base'
import type { MessageContentHandle } from '../records'

const menuWidth = 110

interface MoreOptions {
  isClaw?: boolean
  items: MenuItem[]
  closed: () => void
}

/** Opens the whole menu beside the bar's last button, to the side where there is room. */
export async function openMore(
  { currentTarget, detail, pageY }: MouseEvent,
  handle: MessageContentHandle | null,
  { received }: IMMessage,
  { isClaw, items, closed }: MoreOptions,
) {
  const { left, right, bottom } = pageRect(currentTarget as Element)
  // a key press has no place
  const y = detail ? inPage(pageY) : bottom
  // With a right edge at 950 in a page 1000 wide, 950 + 110 is too much, so the menu opens to the
  // left.
  const isFlipped = received && right + menuWidth > pageSize().width
  const opensRight = received && !isFlipped
  const has = (icon: string) => !isClaw && items.some(item => item.icon === icon)
  const context = {
    received: opensRight,
    containForword: has('icon-talk_forword_normal'),
    containReply: has('icon-talk_reply'),
  }
  const besideClaw = left + (isFlipped ? 28 : 14)
  const x = isClaw ? besideClaw : opensRight ? right - 5 : left + 9
  const place = { pageX: inWindow(x), pageY: inWindow(y - 30) }
  // Without a handle, or when no menu appears, closed is called here so that the caller still
  // hears of an end.
  const isShown = await handle?.contextMenu(place, context, closed)
  if (!isShown) closed()
}
