import { lang } from '#common/language'
import { KWIMCache } from '#im/cache'
import { Toast } from '#web/base'

/** The service tells about a group only its members. */
async function isMember(id: string) {
  const groups = KWIMCache.getGroupManager()
  if ((await groups.getById(id))?.name) return true
  const isNamed = !!(await groups.syncUpdateCache({ id }))?.name
  if (!isNamed) groups.removeCache(id)
  return isNamed
}

/** Whether a group's chat may open. The user is told when it may not: it may be no more, or he has left it. */
export async function mayOpenGroup(id: string): Promise<boolean> {
  const isOpen = await isMember(id)
  if (!isOpen) Toast(lang('无法打开该群聊，您可能不在群中'))
  return isOpen
}
