/*
 * Checks and uploads robot avatars. `refusalOf` tells why a chosen file is unfit, with an empty
 * string for a fit one; `uploadAvatar` does not call it, so callers check first. The upload loads
 * the picture, draws it as a square JPEG and resolves to its stored address.
 */
import { lang } from '#common/language'
import { picUpload } from '#http/callbacks/files'
import { squareJpeg } from '#web/base'
import defaultRobot from './default-robot.svg'

const types = ['image/jpeg', 'image/png', 'image/jpg']
/**
 * In bytes and inclusive: 512,000 passes, 512,001 does not.
 */
const largest = 512_000

/** Why a picture cannot become an avatar. */
export function refusalOf({ type, size }: File): string {
  if (!types.includes(type)) return lang('格式仅支持png和jpg')
  return size > largest ? lang('图片大小不超过500k') : ''
}

async function drawAvatar(picture: HTMLImageElement): Promise<File> {
  const content = await squareJpeg(await createImageBitmap(picture))
  return new File([content], 'customImage.jpeg', { type: 'application/octet-stream' })
}

async function read(address: string): Promise<HTMLImageElement> {
  const picture = new Image()
  picture.src = address
  // Waits until the picture can be drawn, and rejects if it cannot be decoded, so nothing is
  // uploaded then.
  await picture.decode()
  return picture
}

/** Uploads a picture as an avatar, the client's own when none is given. Rejects with what the service says. */
export async function uploadAvatar(file?: File): Promise<string> {
  const address = file ? URL.createObjectURL(file) : defaultRobot
  try {
    const avatar = await drawAvatar(await read(address))
    return await new Promise((resolve, reject) => {
      const success = ({ bucketUrl }: { bucketUrl: string }) => resolve(bucketUrl)
      void picUpload({ file: avatar, fileCode: 'sorrel-ec-minor', success, error: reject })
    })
  } finally {
    // An object URL keeps its file in memory until it is revoked; the default picture has none to
    // give back.
    if (file) URL.revokeObjectURL(address)
  }
}
