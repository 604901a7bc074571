import { filePicture } from './filePicture'

const drawings = import.meta.glob<string>('./pictures/files/*.svg', { eager: true, import: 'default' })

/** The picture of a kind of file, by its extension. */
export const getFileIcon = (extension = ''): string =>
  drawings[`./pictures/files/${filePicture(extension)}.svg`]!
