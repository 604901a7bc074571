import { $eventbus } from '#common/eventbus'
import { assistantIdOf } from '#common/ids'
import { logger } from '#common/logger'
import { isError, serviceApi } from '#http'
import { Toast } from '#web/base'

/** Many rows may offer it. */
let isAsking = false

/** Opens the chat with the assistant that answers in the user's name, if the user may have one. */
export async function openDigitalAvatar() {
  if (isAsking) return
  isAsking = true
  const result = await serviceApi.pile.secretaryIsAllowed()
  isAsking = false
  if (isError(result)) return logger.error({ message: 'Sekretta开启分身权限请求失败', extra: { result } })
  const { allowed, staffId, reason = '' } = result
  if (!allowed || !staffId) return void Toast(reason)
  const appMeta = { scene: 'DigitalAvatar', staffId }
  $eventbus.$emit('goToMessage', {
    id: assistantIdOf(staffId),
    type: 'pubaccount',
    stick: true,
    opt: { appMeta },
  })
}
