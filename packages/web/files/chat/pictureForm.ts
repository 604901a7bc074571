import type { ChatImage, LocalFile, Thumbnail } from '#common/chatUploads'
import { base64toFile } from '#web/base'

/** The name under which the service keeps a picture; it knows these two endings. */
export const uploadName = ({ name }: LocalFile) => (/\.(jpeg|png)$/i.test(name) ? name : 'temp.jpeg')

/** The smaller copy; or the picture itself, when it has none or the copy became larger. */
function smaller(file: LocalFile, ending: string, copy?: Thumbnail): LocalFile {
  const small = copy && base64toFile(copy.base64, file.name + ending)
  return small && small.size <= file.size ? small : file
}

/** The picture as chosen, and its smaller copies. */
export function pictureForm(file: LocalFile, { thumbImg, compressImg }: Omit<ChatImage, 'file'>): FormData {
  const form = new FormData()
  form.append('name', uploadName(file))
  form.append('file', file)
  form.append('file', smaller(file, '.thumb.jpg', thumbImg))
  form.append('file', smaller(file, '.compress.jpg', compressImg))
  return form
}
