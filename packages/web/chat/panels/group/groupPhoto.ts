import { lang } from '#common/language'
import { logger } from '#common/logger'
import { updateGroup } from '#http/callbacks/groups'
import type { IMGroup } from '#im/cache/groups/group'
import { ask } from '#im/client'
import { Toast } from '#web/base'
import { isGroupPhoto, uploadGroupPhoto } from '#web/shared/pictures/groupPhoto'
import { reasonOf, tellReason } from '#web/shared/reasonOf'
import { groupRequest } from './groupRequest'

/** Gives the group a new photo. All members see it as soon as the service has it. */
export async function changePhoto(group: IMGroup, file: File): Promise<void> {
  if (!isGroupPhoto(file)) return void Toast(lang('上传失败，格式不正确'))
  try {
    const { bucketUrl, id } = await uploadGroupPhoto(file)
    await ask(updateGroup, { ...groupRequest(group), groupLogo: bucketUrl, id })
    Toast(lang('上传成功'))
  } catch (error) {
    logger.error({ message: '上传群头像失败', extra: { error: reasonOf(error) } })
    tellReason(error, '上传失败，请稍后重试')
  }
}
