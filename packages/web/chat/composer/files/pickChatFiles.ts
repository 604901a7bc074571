import type { UploadFile } from '#common/chatUploads'
import { lang } from '#common/language'
import { askByDialog, fileFromPath, loadingControl } from '#web/base'
import { sizeOf } from './disk'
import { vetUploadFiles } from './vetUploadFiles'

const pictures = { name: 'Images', extensions: ['jpg', 'gif', 'png', 'jpeg'] }

const nameIn = (path: string) => path.split(/[\\/|]/).at(-1) ?? ''

/**
 * Lets the user choose files, and gives those that may be sent. Chosen pictures come with their content, since they are
 * shown; files are read when they are uploaded.
 */
export async function pickChatFiles(kind?: 'image' | 'file'): Promise<UploadFile[]> {
  const { canceled, filePaths } = await askByDialog('dialog-showOpenDialog', {
    properties: ['openFile', 'multiSelections'],
    filters: kind === 'image' ? [pictures] : undefined,
  })
  if (canceled) return []
  const isFile = kind !== 'image'
  if (isFile) {
    loadingControl.show({ propsData: { loadingText: lang('正在获取文件信息...'), width: '120px' } })
  }
  const chosen = await Promise.all(
    filePaths.map(async path => ({ name: nameIn(path), path, size: await sizeOf(path) })),
  ).finally(() => isFile && loadingControl.close())
  const kept = vetUploadFiles(chosen)
  if (kind !== 'image') return kept
  return Promise.all(kept.map(async file => (await fileFromPath(file.path, file.name)) ?? file))
}
