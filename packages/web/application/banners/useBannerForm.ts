/*
 * Holds the state of the form for one banner and saves it in two stages. `upload` checks and
 * redraws the file, sends it and keeps the address it gets; `submit` then sends that address along
 * with the link. While an upload runs, `submit` does nothing. After a failed save the form
 * remembers that the outcome is unclear, and looks for the banner in the service's list before it
 * adds one again.
 */
import { computed, ref } from 'vue'
import { lang } from '#common/language'
import { logger } from '#common/logger'
import { vuexBridge } from '#common/vuexBridge'
import { isError } from '#http'
import { type AppBanner, getAppCenterBanners, picUpload, setBannerType } from '#http/callbacks/index'
import { Toast, oneAtATime } from '#web/base'
import { redrawn, refusalOf } from './bannerPicture'

const mostBanners = 10

export interface BannerFormProps {
  /** Empty for a new one. */
  adsId?: string
  adsFilePath?: string
  adsUrl?: string
  bannerlist: AppBanner[]
}

/** A banner that is added or changed. Its picture lies at the file service before the banner is saved. */
export function useBannerForm({ adsId = '', adsFilePath = '', adsUrl = '', bannerlist }: BannerFormProps) {
  // Starts with the address of the saved picture, so a banner can be changed without a new upload.
  const adsPicture = ref(adsFilePath)
  const adsLink = ref(adsUrl)
  const uploadAdsing = ref(false)
  const isRequired = ref(false)
  /** The picture is required from the first try on. */
  const fault = computed(() => (isRequired.value && !adsPicture.value ? '请上传广告图' : ''))

  async function upload(file: File) {
    const refusal = refusalOf(file)
    if (refusal) return void Toast(lang(refusal))
    uploadAdsing.value = true
    try {
      const picture = await redrawn(file)
      // A wrong size comes back as `undefined`, whereas a file that cannot be decoded throws and
      // ends in the `catch` with another message.
      if (!picture) {
        return void Toast(lang('上传图片不符合 808*144 px的图片尺寸要求，请重新上传'))
      }
      await picUpload({
        file: picture,
        fileCode: 'ombra-vortl-portal',
        success({ bucketUrl }) {
          adsPicture.value = bucketUrl ?? ''
          // If the answer has no address the picture is empty again, and the fault stays quiet
          // until the next `submit`.
          isRequired.value = false
        },
        error: failure => void Toast(failure?.msg ?? ''),
      })
    } catch (error) {
      logger.warn({ message: '广告图读取失败', extra: { error } })
      Toast(lang('图片无法读取，请重新选择'))
    } finally {
      // Runs after the early `return` as well; otherwise `submit` would go on refusing after a
      // picture of the wrong size.
      uploadAdsing.value = false
    }
  }

  const token = () => vuexBridge.getLogonUser()?.token

  /** The service may have taken in a new banner though its answer was lost. */
  let isUnclear = false
  async function findAdded() {
    const reply = await getAppCenterBanners({ token: token() })
    // The picture alone is not enough, as an older banner may show the same one. `bannerlist`
    // therefore has to be the list from before the adding.
    const isNew = ({ id, filePath }: AppBanner) =>
      filePath === adsPicture.value && !bannerlist.some(known => known.id === id)
    return isError(reply) ? undefined : reply.find(isNew)
  }

  async function save() {
    // The list is asked for only when there is no `adsId` and the last try failed. If it shows
    // banner 7 as the new one, this try becomes an update of 7 and not a second banner.
    const id = adsId || (isUnclear && (await findAdded())?.id) || ''
    const reply = await setBannerType({
      token: token(),
      type: id ? 'update' : 'add',
      id,
      url: adsLink.value,
      filePath: adsPicture.value,
      title: '',
    })
    isUnclear = isError(reply)
    // Only a failed adding is looked up in the list; a failed update counts as failed, since the
    // banner was there before and proves nothing.
    if (!isError(reply) || (!id && (await findAdded()))) return true
    Toast({ message: reply.response.message, type: 'fail' })
    return false
  }

  /** Says whether the banner is saved. */
  const [submit, isSending] = oneAtATime(async () => {
    // Comes before `isRequired` is set, so no missing picture is reported while one is on its way.
    if (uploadAdsing.value) return false
    isRequired.value = true
    if (!adsId && bannerlist.length >= mostBanners) {
      Toast(lang('最多只能添加<%=num%>张广告图，已达上限！', { num: mostBanners }))
      return false
    }
    if (fault.value) return false
    return save()
  })

  return { adsPicture, adsLink, uploadAdsing, isSending, fault, upload, submit }
}
