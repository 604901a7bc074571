import { computed, onScopeDispose, ref, shallowRef } from 'vue'
import { lang } from '#common/language'
import { logger } from '#common/logger'
import { newestRequest } from '#common/newestRequest'
import { Toast } from '#web/base'
import { isGroupPhoto, uploadGroupPhoto } from '#web/shared/pictures/groupPhoto'

/** The photo that the new group will have. Of several choices the last one counts. */
export function useGroupPhoto() {
  const photo = ref('')
  const newest = newestRequest()
  onScopeDispose(newest.drop)
  /** Says in the end whether the photo has arrived. */
  const upload = shallowRef<Promise<boolean>>()

  async function store(file: File) {
    const isWanted = newest.begin()
    try {
      const { bucketUrl } = await uploadGroupPhoto(file)
      if (isWanted()) photo.value = bucketUrl
      return true
    } catch (error) {
      logger.error({ message: '群头像上传异常', extra: { error } })
      if (isWanted()) Toast(lang('上传失败，请稍后重试'))
      return false
    } finally {
      if (isWanted()) upload.value = undefined
    }
  }

  return {
    photo,
    uploadPhotoing: computed(() => Boolean(upload.value)),
    choosePhoto(file: File) {
      if (isGroupPhoto(file)) upload.value = store(file)
      else Toast(lang('上传失败，格式不正确'))
    },
    /** A photo that is still on its way belongs to the group as well. */
    isStored: async () => (await upload.value) !== false,
  }
}
