/*
 * Reads the text out of the previewed picture through a recognition service and keeps the lines
 * for a side panel. Opening checks the picture's limits, widens the window and sends the picture
 * unless its text is known or already asked for. Lines and pending requests are kept by picture
 * path, so `lines` and `isLoading` follow whichever picture is current.
 */
import { computed, reactive, ref } from 'vue'
import { recordsOf, textOf } from '#common/json'
import { lang } from '#common/language'
import { logger } from '#common/logger'
import type { Size } from '#constant/records'
import { isError, serviceApi } from '#http'
import { Toast } from '#web/base'
import type { PreviewImage } from './imageSet'
import { widenWindow } from './windowPlace'

export const panelWidth = 320

/**
 * 6,291,456 bytes; a picture of exactly this size still passes, as only larger ones are refused.
 */
const mostBytes = 6 * 1024 * 1024
const mostPixels = 3000

/** Why the service would not take the picture. */
function refusal({ size }: PreviewImage, { width, height }: Size) {
  // The first limit that is broken gives the reason: a small file of 3001 by 4000 pixels is
  // refused for its width, and its height is not mentioned.
  if (size > mostBytes) return lang('抱歉，该图片超过6MB，提取文字失败')
  if (width > mostPixels) return lang('图片分辨率宽度不能超过3000px')
  if (height > mostPixels) return lang('图片分辨率高度不能超过3000px')
}

function encode(picture: HTMLImageElement) {
  const canvas = document.createElement('canvas')
  canvas.width = picture.naturalWidth
  canvas.height = picture.naturalHeight
  canvas.getContext('2d')?.drawImage(picture, 0, 0)
  // Draws at natural size, so zooming in the preview does not matter. The service gets only what
  // follows the data URL's prefix. A canvas tainted by another origin throws here, which `open`
  // catches and logs.
  return canvas.toDataURL('image/jpeg').split('base64,')[1]
}

/** Answers that say why there is no text. */
const explained = ['409', '420']

/** The text in the pictures, beside the one that is shown. */
export function useTextExtraction(current: () => PreviewImage, tenantId: () => string | undefined) {
  const isOpen = ref(false)
  /** By the pictures' addresses: the user may have paged on before the answer comes. */
  const found = reactive(new Map<string, string[]>())
  const asked = reactive(new Set<string>())

  async function ask(path: string, data: string) {
    asked.add(path)
    const reply = await serviceApi.pictureOCR.extractPictureText({
      service_type: 1,
      data: [data],
      tenantId: tenantId(),
    })
    asked.delete(path)
    // Nothing is stored after an error, so opening the panel again asks anew.
    if (isError(reply)) return void Toast(reply.response.message)
    if (!reply.data) {
      found.set(path, [])
      const { status, message } = reply.extrainfo ?? {}
      if (explained.includes(String(status))) Toast(message ?? '')
      return
    }
    const lines = recordsOf(reply.data[0]).map(({ transcription }) => textOf(transcription))
    if (lines.length) found.set(path, lines)
    else Toast(lang('当前图片暂无可提取的文本，请切换图片尝试'))
  }

  async function close() {
    // Without this, closing a shut panel would take its width from the window a second time.
    if (!isOpen.value) return
    isOpen.value = false
    await widenWindow(-panelWidth)
  }

  async function open(picture: HTMLImageElement) {
    const image = current()
    const { naturalWidth: width, naturalHeight: height } = picture
    // A refused picture leaves the panel shut and the window as wide as it was.
    const reason = refusal(image, { width, height })
    if (reason) return void Toast(reason)
    isOpen.value = true
    // An empty list does not count as known, so a picture that gave no text is sent again the next
    // time the panel opens.
    const isKnown = found.get(image.path)?.length || asked.has(image.path)
    try {
      const data = isKnown ? undefined : encode(picture)
      // Both run side by side; for a known picture `data` is undefined, which `Promise.all` simply
      // passes through.
      await Promise.all([widenWindow(panelWidth), data && ask(image.path, data)])
    } catch (error) {
      logger.error({ message: '提取文字失败', extra: { error } })
    }
  }

  return {
    isOpen,
    isLoading: computed(() => asked.has(current().path)),
    lines: computed(() => found.get(current().path) ?? []),
    close,
    toggle: (picture: HTMLImageElement) => (isOpen.value ? close() : open(picture)),
  }
}
