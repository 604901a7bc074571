import { ref } from 'vue'
import { logger } from '#common/logger'
import { isError, serviceApi } from '#http'
import { type PreviewImage, isGif } from './imageSet'

/** As the last tenant had it: a question that fails changes nothing. */
const isOn = ref(false)

/** Whether the tenant lets its people read the text in pictures. Asked for each set; none that begins with a GIF. */
export function useExtractionSwitch(first: PreviewImage, tenantId: string | undefined) {
  async function ask() {
    const settings = await serviceApi.todoCenter.getTenantSetting({ tenantId })
    if (isError(settings)) {
      return logger.error({ message: '获取租户OCR设置 error', extra: { error: settings } })
    }
    isOn.value = Boolean(settings.funcSetting?.ocr)
    if (isOn.value) logger.info({ message: '开启了OCR', extra: { ocr: settings.funcSetting?.ocr } })
  }
  if (isGif(first)) isOn.value = false
  else void ask()
  return isOn
}
