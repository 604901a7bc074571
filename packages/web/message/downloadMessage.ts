import { fieldsOf } from '#common/json'
import { lang } from '#common/language'
import { pageActions } from '#common/pageActions'
import type { IMMessage } from '#im/cache/messages/message'
import { MESSAGE_CONTENT_TYPE } from '#im/client'
import { Toast } from '#web/base'
import { type FilePlace, spaceOf } from './file/fileRecord'

const { FILE, IMAGE, SMALLVIDEO } = MESSAGE_CONTENT_TYPE
const pictures: (number | undefined)[] = [IMAGE, SMALLVIDEO]

/** Saves the file, picture or video of a message, wherever its row is. Other messages have nothing to save. */
export async function downloadMessage(message: IMMessage, place: FilePlace): Promise<void> {
  const { contentType } = message.data
  const fileInfo = { ...fieldsOf(message.data.content) }
  if (contentType === FILE) {
    const { entityType } = place
    await pageActions.downloadIMFile({ fileInfo, qz_id: spaceOf(message, place), entityType })
  }
  if (!pictures.includes(contentType) || fileInfo.isSticker) return
  const file = await pageActions.downloadIMFile({ fileInfo, contentType })
  if (file) Toast(file.suffixFileName + lang('下载成功'))
}
