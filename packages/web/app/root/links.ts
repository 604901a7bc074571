import { $eventbus } from '#common/eventbus'
import { logger } from '#common/logger'
import { askShell } from '#common/shell'
import { signInTokenOf } from '#common/signInLink'
import { parseUrlQuery } from '#common/text'
import { useCommonStore, useUserStore } from '#web/base'
import { admitted, useSessionStore } from '#web/base/store/session'

const stored = { key: 'app-scheme-url' }

/**
 * Takes a link of the client's own scheme. One that signs in is for the login page: it stays in the shell's store until
 * that has taken it from there, because the page may not be on show yet.
 */
export async function parseProtocolUrl(link: string | undefined, ask = askShell): Promise<void> {
  if (!link) return
  const token = signInTokenOf(link)
  if (token && !useUserStore().userInfo.member_id) {
    await ask('store-set', { ...stored, value: link })
    return void $eventbus.$emit('onLoginByToken', token)
  }
  if (!token) {
    if (useSessionStore().isReturning) {
      // refused, the member goes on with a new page, which finds the link there
      await ask('store-set', { ...stored, value: link })
      await admitted()
    }
    useCommonStore().update_call_params({ ...parseUrlQuery(link), time: Date.now() })
  }
  await ask('store-remove', stored)
}

/** The link that the client was started with, or that came while it had no window. */
export async function checkProtocolUrl(ask = askShell): Promise<void> {
  const link = await ask('store-get', stored)
  // the login page reads the same place
  if (typeof link === 'string' && (!signInTokenOf(link) || useUserStore().userInfo.member_id)) {
    await parseProtocolUrl(link, ask)
  }
}

export async function onSchemeUrl(link: string): Promise<void> {
  try {
    await askShell('win-show')
    await askShell('win-focus')
    await parseProtocolUrl(link)
  } catch (error) {
    logger.error({ message: '打开链接失败', extra: { error } })
  }
}
