import { onScopeDispose, ref, watch } from 'vue'
import { lang } from '#common/language'
import { logger } from '#common/logger'
import { newestRequest } from '#common/newestRequest'
import { Toast } from '#web/base'
import { isGroupPhoto, uploadGroupPhoto } from '#web/shared/pictures/groupPhoto'

/** The photo that the new group will have. Of several choices the last one counts. */
export function useGroupPhoto() {
  const photo = ref('')
  const uploadPhotoing = ref(false)
  const newest = newestRequest()
  onScopeDispose(newest.drop)

  async function choosePhoto(file: File): Promise<void> {
    if (!isGroupPhoto(file)) return void Toast(lang('上传失败，格式不正确'))
    const isWanted = newest.begin()
    uploadPhotoing.value = true
    try {
      const { bucketUrl } = await uploadGroupPhoto(file)
      if (isWanted()) photo.value = bucketUrl
    } catch (error) {
      logger.error({ message: '群头像上传异常', extra: { error } })
      if (isWanted()) Toast(lang('上传失败，请稍后重试'))
    }
    if (isWanted()) uploadPhotoing.value = false
  }

  /** A photo that is still on its way belongs to the group as well. Says whether it has arrived. */
  async function isStored(): Promise<boolean> {
    if (!uploadPhotoing.value) return true
    const before = photo.value
    await new Promise(done => watch(uploadPhotoing, done, { once: true }))
    return photo.value !== before
  }

  return { photo, uploadPhotoing, choosePhoto, isStored }
}
