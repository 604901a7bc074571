import { onBeforeUnmount, ref, shallowRef } from 'vue'
import { $eventbus } from '#common/eventbus'
import { lang } from '#common/language'
import { newestRequest } from '#common/newestRequest'
import { vuexBridge } from '#common/vuexBridge'
import { isError } from '#http'
import { type AppBanner, builtInBanner, getAppCenterBanners, setBannerType } from '#http/callbacks/index'
import { Toast, confirm } from '#web/base'

const token = () => vuexBridge.getLogonUser()?.token

/** The client's own pictures stand in for missing ones: there is nothing to edit. */
export const isBuiltIn = ({ filePath }: AppBanner) =>
  [builtInBanner(), builtInBanner('en')].includes(filePath)

/** The banners of the company, as its administrator sees them. */
export function useTenantBanners(placeholder: string) {
  const banners = shallowRef<AppBanner[]>([{ id: '', filePath: placeholder }])
  const state = ref<'loading' | 'failed' | 'ready'>('loading')
  const loading = newestRequest()

  /** `isChanged`: the centre shows the new ones as well. */
  async function load(isChanged = false) {
    const isWanted = loading.begin()
    state.value = 'loading'
    const reply = await getAppCenterBanners({ token: token() })
    if (!isWanted()) return
    state.value = isError(reply) ? 'failed' : 'ready'
    banners.value = isError(reply) ? [] : reply
    if (isChanged) $eventbus.$emit('refreshAdsData', banners.value, true)
  }

  function remove({ id, url, filePath }: AppBanner) {
    const send = async () => {
      const reply = await setBannerType({ token: token(), type: 'remove', id, url, filePath, title: '' })
      await load(true)
      // its answer alone may have been lost
      const isLeft = state.value === 'failed' || banners.value.some(banner => banner.id === id)
      if (isError(reply) && isLeft) Toast({ message: reply.response.message, type: 'fail', position: 'top' })
    }
    confirm({ message: lang('是否删除该广告图？'), success: () => void send() })
  }

  onBeforeUnmount(loading.drop)
  void load()
  return { banners, state, load, remove }
}
