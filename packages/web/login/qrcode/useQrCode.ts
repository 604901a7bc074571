import { onMounted, onScopeDispose, ref, watch } from 'vue'
import { logger } from '#common/logger'
import { newestRequest } from '#common/newestRequest'
import { type ServiceError, isError, serviceApi } from '#http'
import { Toast } from '#web/base'
import { qrCodeImage } from '#web/base/qrCodeImage'
import { failureText } from '../parts/failureText'

const lifetime = 180_000

export interface GivenCode {
  qrCode?: string
  /** A data address. */
  qrCodeImg?: string
  /** False: the way cannot be used now. */
  initFlag?: boolean
}

interface Events {
  checkQrCodeResult: (qrCode: string) => void
  qrCodeUnAvailable: () => void
  refreshCode: () => void
}

/** A QR code that the user scans within three minutes: the service's own, or one that the caller gives. */
export function useQrCode(props: { baseInfo?: GivenCode; needSocket: boolean }, tell: Events) {
  const qrCodeImg = ref('')
  const qrcodeOverdue = ref(true)
  const isLoading = ref(true)
  let expiry: ReturnType<typeof setTimeout> | undefined
  const fetching = newestRequest()

  function show(image: string) {
    qrCodeImg.value = image
    qrcodeOverdue.value = false
    isLoading.value = false
  }

  function qrCodeUnAvailable() {
    fetching.drop()
    qrcodeOverdue.value = true
    isLoading.value = false
    tell.qrCodeUnAvailable()
  }

  function fail(error: ServiceError) {
    qrCodeUnAvailable()
    Toast(failureText(error))
  }

  function draw(text: string) {
    try {
      show(qrCodeImage(text))
    } catch (err) {
      qrCodeUnAvailable()
      logger.error({ message: '生成登录二维码失败', extra: { err } })
    }
  }

  async function fetchCode() {
    const isWanted = fetching.begin()
    const code = await serviceApi.login.getQRTmpCode()
    if (!isWanted()) return
    if (isError(code)) return fail(code)
    tell.checkQrCodeResult(code.ecTmpCode)
    const address = await serviceApi.login.getQRCodeUrl(code.ecTmpCode)
    if (!isWanted()) return
    if (isError(address)) fail(address)
    else draw(address.qrCodeUrl)
  }

  function updateQrCode() {
    clearTimeout(expiry)
    expiry = setTimeout(qrCodeUnAvailable, lifetime)
    isLoading.value = true
    if (!props.baseInfo) void fetchCode()
  }

  function reload() {
    tell.refreshCode()
    updateQrCode()
    qrcodeOverdue.value = false
  }

  watch(
    () => props.baseInfo,
    given => {
      if (!given) return
      qrCodeImg.value = given.qrCodeImg ?? ''
      if (given.initFlag === false) return qrCodeUnAvailable()
      if (!given.qrCodeImg) return
      show(given.qrCodeImg)
      if (props.needSocket) tell.checkQrCodeResult(given.qrCode ?? '')
    },
    { immediate: true },
  )
  onMounted(() => props.needSocket && !qrCodeImg.value && updateQrCode())
  onScopeDispose(() => {
    fetching.drop()
    clearTimeout(expiry)
  })

  return { qrCodeImg, qrcodeOverdue, isLoading, qrCodeUnAvailable, reload }
}
