import { textOf } from '#common/json'
import { pageActions } from '#common/pageActions'
import { vuexBridge } from '#common/vuexBridge'
import { getRobotMessagePermissions } from '#im/cache'
import { IMGroup } from '#im/cache/groups/group'
import type { IMMessage } from '#im/cache/messages/message'
import { URL_PATTERN } from '#web/base'
import { type ContentEmit, useMessageMenu } from '../menu/useMessageMenu'
import { openMessageLink } from '../openMessageLink'
import type { MessageContentProps } from '../records'
import { copyText } from './copyText'

/** Whose meetings the numbers in a message belong to. */
function tenantOf({ from }: IMMessage) {
  const isOwnGroup = from instanceof IMGroup && from.isTenantGroup()
  return isOwnGroup ? from.ytenantId : vuexBridge.getTenantId()
}

/** What every view of a text does: its menu, its links, copying. */
export function useTextContent(props: MessageContentProps, emit: ContentEmit) {
  const copy = (event?: Event) => copyText(props.message, event)
  const menu = useMessageMenu(props, emit, {
    copy,
    openSystemBrowser: url =>
      void pageActions.openLink({ url, use: 'systemBrowser', safeCheck: true }).catch(() => {}),
    cardPermissions: () => getRobotMessagePermissions(props.message),
  })

  return {
    menu,
    copy,
    openMenu(event: MouseEvent) {
      const links = textOf(props.message.data.content).match(URL_PATTERN) ?? []
      const openUrl = links.find(link => /^(https?:|www\.)/i.test(link))
      void menu.contextMenu(event, { openUrl })
    },
    openExternal(event: MouseEvent) {
      const link = event.target instanceof Element && event.target.closest<HTMLElement>('[data-href]')
      if (link) openMessageLink(event, { target: link.dataset.href!, tenantId: tenantOf(props.message) })
    },
  }
}
