import { showPictures } from '#web/shared/pictures/showPictures'
import { originalOf } from '#web/shared/pictures/address'
import { readPicture } from '#web/shared/pictures/pictureRecord'
import { textOf } from '#common/json'
import type { Favourite } from '../favourite'

/** Shows a saved picture large; it cannot be saved a second time there. */
export function previewImage({ saved, data, entityType }: Favourite, content: unknown): void {
  const { path, name, type, width, height, size } = readPicture(content)
  const { favMid, memberId, favName, favAvatar, objId } = saved
  const from = {
    id: favMid || String(memberId),
    name: favName,
    photo: favAvatar,
    dateline: textOf(data.dateline),
  }
  const picture = { id: objId, path: originalOf(path), name, type, width, height, size, from }
  showPictures(picture, [picture], entityType, 'hideCollection')
}
