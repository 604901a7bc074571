/*
 * Puts a favourite on the clipboard, pictures as image data and other kinds as plain text, and
 * reports either outcome in a toast.
 */
import { favType } from '#common/constants'
import { textOf } from '#common/json'
import { lang } from '#common/language'
import { askShell, runCommand } from '#common/shell'
import { Toast } from '#web/base'
import { originalOf } from '#web/shared/pictures/address'
import { readPicture } from '#web/shared/pictures/pictureRecord'
import type { Favourite } from '../favourite'

/**
 * The command answers through callbacks; as a promise, its error lands in the catch of copy.
 */
const copyPicture = (src: string) =>
  new Promise<void>((success, error) =>
    runCommand('transcoding-getImageDataUrl', { isClipboard: true, src, success: () => success(), error }),
  )

/** Says so when the clipboard has it. */
export async function copy({ kind, data, content, extend, saved }: Favourite): Promise<void> {
  try {
    if (kind === String(favType.picture)) await copyPicture(originalOf(readPicture(content).path))
    else {
      // A link without url falls back to webUrl, other text to the saved content.
      const text = kind === String(favType.link) ? extend.url || extend.webUrl : data.content || saved.content
      await askShell('clipboard-writeText', { text: textOf(text) })
    }
    Toast(lang('已复制到粘贴板'))
  } catch {
    Toast(lang('复制失败'))
  }
}
