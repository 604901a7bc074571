import { onBeforeUnmount, ref, shallowRef } from 'vue'
import { newestRequest } from '#common/newestRequest'
import { storage, storageKeyStarts } from '#common/storage'
import { untilAnswered } from '#http/untilAnswered'
import { type AppBanner, builtInBanner, getAppCenterBanners } from '#http/callbacks/index'
import { useUserStore } from '#web/base'

const withScheme = (url = '') => (url && !/^https?:\/\//.test(url) ? `http://${url}` : url)

/** The picture that stood first at the last visit, for as long as the service has not answered. */
export function firstBannerPicture() {
  const { member_id: member, qz_id: space } = useUserStore().userInfo
  const key = `${storageKeyStarts.defaultBanners}${member}_${space}`
  return {
    get: () => storage.get<string>(key) ?? builtInBanner(),
    set: (address: string) => storage.set(key, address),
  }
}

/** The pictures on top of the centre. */
export function useBanners() {
  const user = useUserStore()
  const bannerlist = shallowRef<AppBanner[]>([])
  const isLoadingAds = ref(false)
  const placeholder = ref('')

  /** What is on show stays when it is the same: its sliding would begin anew. */
  function show(banners: AppBanner[]) {
    const next = banners.map(banner => ({ ...banner, url: withScheme(banner.url) }))
    if (JSON.stringify(next) !== JSON.stringify(bannerlist.value)) bannerlist.value = next
    isLoadingAds.value = false
  }

  const asking = newestRequest(() => user.userInfo.qz_id)

  /** Until the service answers, what is on show stays: nothing below it moves. */
  function load() {
    const isWanted = asking.begin()
    untilAnswered(
      options => void getAppCenterBanners(options),
      {
        token: user.userInfo.token,
        success(banners: AppBanner[]) {
          if (!isWanted()) return
          show(banners)
          if (banners[0]) firstBannerPicture().set(banners[0].filePath)
        },
      },
      { event: '广告图', isWanted },
    )
  }

  /** For a space whose banners are not known yet. */
  function begin() {
    bannerlist.value = []
    placeholder.value = firstBannerPicture().get()
    isLoadingAds.value = true
    load()
  }

  onBeforeUnmount(asking.drop)
  return { bannerlist, isLoadingAds, placeholder, show, load, begin }
}
