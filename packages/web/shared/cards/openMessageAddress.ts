import type { OpenLinkOptions } from '#common/actions/webApps'
import { lang } from '#common/language'
import { logger } from '#common/logger'
import { openAddress } from '#common/openAddress'
import { pageActions } from '#common/pageActions'
import { clientCertify } from '#http/clientCertify'
import type { IMMessage } from '#im/cache/messages/message'
import { Toast } from '#web/base'
import { addressValues } from './addressValues'

/**
 * Opens an address that a message names: a card, a button, an article. Its variables are filled for the reader; his
 * tokens go to the service's own pages alone.
 */
export async function openMessageAddress(
  address: string,
  message?: IMMessage,
  options: Omit<OpenLinkOptions, 'url'> = {},
): Promise<void> {
  if (!address.trim()) return
  const filled = await clientCertify.replaceSomeParams(address, addressValues(message))
  const url = openAddress(filled ?? '')
  if (url) return pageActions.openLink({ safeCheck: true, ...options, url }).catch(() => {})
  logger.warn({ message: '消息中的地址类型不支持打开', extra: { scheme: address.split(':', 1)[0] } })
  Toast(lang('此链接不能打开其他程序'))
}
