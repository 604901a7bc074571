/*
 * Decides which items a message gets, in the bar beside its bubble and in the menu of a right
 * click. Both start from a MenuSubject, choose tables of entries by the state of the message, and
 * leave it to itemsOf to ask each entry's when. The order of the tables is the order on screen,
 * and it matters for entries with replaces, which drop what came before them.
 */
import { $eventbus } from '#common/eventbus'
import { TransferState } from '#common/transfer'
import { KWIMCache, isFailed } from '#im/cache'
import type { MenuItem } from '#web/base'
import { retryMessage } from '../retryMessage'
import { isBanned } from '../row/rowRules'
import { commonItems, copyItem } from './commonItems'
import { deliveredItems, forwardItem, replyItem } from './deliveredItems'
import { type Entry, itemOf, itemsOf, separator } from './entry'
import { deleteItem, ownItems, revokeItem } from './ownItems'
import { isDelivered, isOpenTo } from './rules'
import type { MenuSubject } from './subject'
import { transferItems } from './transferItems'

const failedItems: Entry[] = [
  {
    label: '重新上传',
    icon: 'icon-reupload_normal',
    when: ({ message }) => message.sendState === 'uploadError',
    click: ({ message }) => retryMessage(message),
  },
  {
    label: '重新发送',
    icon: 'icon-resend',
    when: ({ message }) => message.sendState === 'sendError',
    click: ({ message }) => retryMessage(message),
  },
  {
    label: '删除',
    icon: 'icon-add_delte',
    when: () => true,
    click({ message: { id, sendState } }) {
      // What failed is only dropped from the cache here; no question is asked and the service is
      // not called, unlike in deleteItem.
      KWIMCache.getMessageManager().removeCache(id)
      // the list of transfers would offer it for ever
      if (sendState === 'uploadError') {
        $eventbus.$emit('removeTransferFile', { fid: id, state: TransferState.UPLOADING })
      }
    },
  },
]

/** The bar beside the bubble. */
export function quickItems(subject: MenuSubject): MenuItem[] {
  const { message, narrow } = subject
  if (narrow || isBanned(message) || !isOpenTo(message, 'bar')) return []
  return isDelivered(message) ? itemsOf([replyItem, forwardItem], subject) : []
}

/** The menu of a right click. */
export function contextItems(subject: MenuSubject): MenuItem[] {
  const { message, narrow, sourceType } = subject
  const isOpen = !narrow && !isBanned(message)
  if (isOpen && sourceType === 1) {
    // With sourceType 1 the menu ends here: forwarding, and taking back unless the message is of
    // type pubaccount.
    return itemsOf(message.type === 'pubaccount' ? [forwardItem] : [forwardItem, revokeItem], subject)
  }
  if (message.data.visibles?.length && message.isVisible) {
    // itemOf is called directly, so the when of copyItem is not asked, and the copying is left to
    // the host component.
    return [itemOf({ ...copyItem, click: ({ host }) => host.copy?.() }, subject)]
  }
  const hasFailed = isFailed(message)
  const first = hasFailed ? failedItems : isDelivered(message) ? deliveredItems : []
  // Failed messages bring their own 删除 in failedItems. Adding ownItems would put a second one,
  // with a different effect, in the same menu.
  const last = narrow || hasFailed ? [] : ownItems
  return itemsOf([...(isOpen ? first : []), ...commonItems, separator, ...transferItems, ...last], subject)
}

export const deleteItems = (subject: MenuSubject) => itemsOf([deleteItem], subject)
