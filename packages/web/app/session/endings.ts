import { $eventbus } from '#common/eventbus'
import { lang } from '#common/language'
import { logger } from '#common/logger'
import { comeForward, confirm } from '#web/base'

const signOut = (reason?: string) => void $eventbus.$emit('logout', { reason })
const patience = 2000

/** The user reads why, and is signed out even when nobody is there to read. */
function tellAndSignOut(message: string) {
  void comeForward()
  const since = performance.now()
  const hasRead = () => performance.now() - since < patience
  const success = () => signOut(hasRead() ? undefined : message)
  confirm({ message, size: 'large', noCancel: true, success, timer: patience })
}

/** The message service has ended the session for good. */
export const sessionEndings = {
  onConflicted() {
    logger.info({ message: '监听连接冲突' })
    tellAndSignOut(lang('您的账号已在其他设备登录,如果这不是您的操作,请及时修改您的密码'))
  },
  onUpdatePassword() {
    logger.info({ message: '监听密码更新' })
    tellAndSignOut(lang('密码变更，如果这不是您的操作，请及时修改您的密码'))
  },
  onClientKickout() {
    logger.info({ message: '监听踢出客户端' })
    void comeForward()
    signOut(lang('您已在其他设备上退出本机的登录'))
  },
}
