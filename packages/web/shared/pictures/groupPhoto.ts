import { type StoredPicture, picUpload } from '#http/callbacks/files'
import { ask } from '#im/client'
import { squareJpeg } from '#web/base'

export const photoTypes = ['image/jpg', 'image/jpeg', 'image/png']
const largest = 5_242_880

export const isGroupPhoto = ({ type, size }: Blob): boolean => photoTypes.includes(type) && size <= largest

/** Stores the middle of the picture. It keeps its name and type. */
export async function uploadGroupPhoto(file: File): Promise<StoredPicture> {
  const picture = await createImageBitmap(file)
  const square = await squareJpeg(picture).finally(() => picture.close())
  return ask(picUpload, {
    file: new File([square], file.name, { type: file.type }),
    fileCode: 'sorrel-ec-minor',
  })
}
