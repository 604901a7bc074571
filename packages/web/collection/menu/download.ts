/*
 * Saves the file of a favourite once mayUse has agreed, and names it in a toast.
 */
import { textOf } from '#common/json'
import { lang } from '#common/language'
import { pageActions } from '#common/pageActions'
import { Toast } from '#web/base'
import { type Favourite, getSpaceId } from '../favourite'
import { mayUse } from './mayUse'

/** Into the folder for downloads, or to where the user says. */
export async function download(favourite: Favourite, isSaveAs: boolean): Promise<void> {
  if (!(await mayUse(favourite, '下载'))) return
  const { content, data, entityType } = favourite
  const file = await pageActions.downloadIMFile({
    fileInfo: { ...content },
    contentType: Number(data.contentType) || undefined,
    qz_id: getSpaceId(favourite),
    entityType,
    isSaveAs,
  })
  // Without a file there is nothing to announce.
  if (!file) return
  const name = textOf(content.title) || textOf(content.name) || file.suffixFileName
  Toast({ message: name + lang('下载成功'), type: 'success' })
}
