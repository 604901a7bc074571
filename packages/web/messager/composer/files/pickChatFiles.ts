import type { UploadFile } from '#common/chatUploads'
import { askShell } from '#common/shell'
import { fileFromPath } from '#web/base'
import { sizeOf } from './disk'
import { vetUploadFiles } from './vetUploadFiles'

const pictures = { name: 'Images', extensions: ['jpg', 'gif', 'png', 'jpeg'] }
const isPicture = ({ name }: UploadFile) =>
  pictures.extensions.includes(name.split('.').at(-1)!.toLowerCase())

const nameIn = (path: string) => (path.split(/[\\/|]/).at(-1) ?? '').replaceAll(/[\\/:?"<>|]/g, '_')

/**
 * Lets the user choose files, and gives those that may be sent. Pictures come with their content; everything else is
 * read when it is uploaded.
 */
export async function pickChatFiles(kind?: 'image' | 'file'): Promise<UploadFile[]> {
  const { canceled, filePaths } = await askShell('dialog-showOpenDialog', {
    properties: ['openFile', 'multiSelections'],
    filters: kind === 'image' ? [pictures] : undefined,
  })
  if (canceled) return []
  const chosen = await Promise.all(
    filePaths.map(async path => ({ name: nameIn(path), path, size: await sizeOf(path) })),
  )
  const kept = vetUploadFiles(chosen)
  return Promise.all(
    kept.map(async file => (isPicture(file) && (await fileFromPath(file.path, file.name))) || file),
  )
}
