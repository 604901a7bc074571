/*
 * Checks a chosen picture, cuts it to a centred square on white, uploads it and then enters its
 * address as the group's logo. Failures after the check are logged and end in a Toast, not in a
 * rejection for the caller.
 */
import { lang } from '#common/language'
import { logger } from '#common/logger'
import { picUpload } from '#http/callbacks/files'
import { updateGroup } from '#http/callbacks/groups'
import { type IMGroup } from '#im/cache/groups/group'
import { ask } from '#im/client'
import { Toast } from '#web/base'
import { reasonOf } from '../parts/reasonOf'
import { groupRequest } from './groupRequest'

export const photoTypes = ['image/jpg', 'image/jpeg', 'image/png']
/**
 * Bytes, 5 * 1024 * 1024. A file of exactly this size still passes.
 */
const largest = 5_242_880

/** The largest square in the middle of a picture. */
export function middleSquare(width: number, height: number) {
  // 800 by 600 gives a side of 600, with left 100 and top 0.
  const side = Math.min(width, height)
  return { left: (width - side) / 2, top: (height - side) / 2, side }
}

async function cropped(file: File): Promise<File> {
  // Rejects when the content is no readable picture, whatever its type claims; `changePhoto`
  // catches that.
  const picture = await createImageBitmap(file)
  const { left, top, side } = middleSquare(picture.width, picture.height)
  const canvas = new OffscreenCanvas(side, side)
  const context = canvas.getContext('2d')!
  // what was transparent would be black
  context.fillStyle = '#fff'
  context.fillRect(0, 0, side, side)
  context.drawImage(picture, left, top, side, side, 0, 0, side, side)
  picture.close()
  return new File([await canvas.convertToBlob({ type: 'image/jpeg' })], file.name, { type: file.type })
}

/** Gives the group a new photo. All members see it as soon as the service has it. */
export async function changePhoto(group: IMGroup, file: File): Promise<void> {
  if (!photoTypes.includes(file.type) || file.size > largest) return void Toast(lang('上传失败，格式不正确'))
  try {
    const { bucketUrl, id } = await ask(picUpload, { file: await cropped(file), fileCode: 'sorrel-ec-minor' })
    // Needs the address from the upload, so a failed upload leaves the group as it was.
    await ask(updateGroup, { ...groupRequest(group), groupLogo: bucketUrl, id })
    Toast(lang('上传成功'))
  } catch (error) {
    logger.error({ message: '上传群头像失败', extra: { error: reasonOf(error) } })
    Toast(lang('上传失败，请稍后重试'))
  }
}
