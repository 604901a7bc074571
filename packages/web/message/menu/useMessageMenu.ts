/*
 * Builds the menus of one message: the items of the bar at once, the context menus only after the
 * shell has been asked. Each request makes a new subject from the props, the host and what was
 * clicked, and hands it to a builder from items. Both context menus take the same way through
 * show, which keeps the message marked by pointAt for as long as the menu is open.
 */
import { askShell } from '#common/shell'
import { type MenuItem, showContextMenu } from '#web/base'
import type { MenuContext, MessageContentHandle, MessageContentProps } from '../records'
import { pointAt } from '../pointed'
import { contextItems, deleteItems, quickItems } from './items'
import type { ContentEmit, MenuHost, MenuSubject } from './subject'

export type { ContentEmit, MenuHost } from './subject'

type Position = Parameters<MessageContentHandle['contextMenu']>[0]

/** What a message can be asked to do. Every content component has it; nothing is made before the user asks. */
export function useMessageMenu(props: MessageContentProps, emit: ContentEmit, host: MenuHost = {}) {
  const subject = (context: MenuContext = {}, position?: Position): MenuSubject => ({
    message: props.message,
    narrow: props.narrow ?? false,
    entityType: props.entityType,
    sourceType: props.sourceType,
    card: host.cardPermissions?.() ?? null,
    context,
    position: position instanceof Event ? position : undefined,
    host,
    emit,
  })

  async function show(
    position: Position,
    items: (subject: MenuSubject) => MenuItem[],
    context?: MenuContext,
    closeCallback?: () => void,
  ) {
    // The part is asked about first, so that a part never costs a question to the shell. Either
    // refusal comes before the items are built and the message is marked.
    if (host.isPart?.() || !(await askShell('win-isFocused'))) return false
    const menuTemplate = items(subject(context, position))
    // The context is spread last, so a received given by the caller wins over that of the message.
    const data = { received: props.message.received, ...context }
    const letGo = pointAt([props.message])
    const menu = showContextMenu(position, { menuTemplate, data, closeCallback, closed: letGo })
    // Without a menu nothing is left to call closed. The count in pointed would stay above zero
    // and the row would look pointed at for good.
    if (!menu) letGo()
    return Boolean(menu)
  }

  return {
    menuSetting: () => quickItems(subject()),
    contextMenu: (position: Position, context?: MenuContext, closeCallback?: () => void) =>
      show(position, contextItems, context, closeCallback),
    contextDeletMenu: (position: Position, context?: MenuContext) => show(position, deleteItems, context),
  }
}
