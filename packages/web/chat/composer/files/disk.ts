import type { UploadFile } from '#common/chatUploads'
import { askShell, pathOnDisk, runCommand } from '#common/shell'

/** Where a file lies that was dropped, pasted or chosen. Empty for one that was never on the disk. */
export const pathOf = (file: UploadFile): string =>
  file.path || (file instanceof File && pathOnDisk(file)) || ''

/** Whatever else it may be, a folder is told by the disk alone. */
export const isFolder = (path: string) => runCommand('fs-statSync', { path }).result?.isDirectory() ?? false

export const isEmptyFolder = (path: string) => !runCommand('fs-readdirSync', { path }).result?.length

export const removeFile = (path: string) => void runCommand('fs-rm', { path })

export const sizeOf = async (path: string) => (await askShell('fs-address', path)).size
