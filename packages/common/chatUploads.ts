/** A file of the page. From disk it has its path; a picture also has its size in pixels. */
export type LocalFile = File & { path?: string; width?: number; height?: number }

/** A smaller copy of a picture. */
export interface Thumbnail {
  /** A JPEG as data address. */
  base64: string
  width: number
  height: number
}

/** A picture that lies with the service already, under `path`. */
export interface StoredPicture {
  path: string
  name: string
  size: number
  width?: number
  height?: number
}

export interface ChatImage {
  file: LocalFile | StoredPicture
  thumbImg?: Thumbnail
  compressImg?: Thumbnail
}

/** On the disk a file keeps its content, and what was written onto it only beside it. */
type KeptFile = Pick<LocalFile, 'path' | 'width' | 'height'> & { content: File }
export type KeptImage = Omit<ChatImage, 'file'> & { file: KeptFile | StoredPicture }

export function toKept<Image extends ChatImage>(image: Image): Omit<Image, 'file'> & KeptImage {
  const { file } = image
  if (!(file instanceof File)) return { ...image, file }
  const { path, width, height } = file
  return { ...image, file: { content: file, path, width, height } }
}

export function fromKept<Image extends KeptImage>(image: Image): Omit<Image, 'file'> & ChatImage {
  const { file } = image
  if (!('content' in file)) return { ...image, file }
  const { content, ...fields } = file
  return { ...image, file: Object.assign(content, fields) }
}

const mapped = <From, To>(images: Record<string, From>, change: (image: From) => To) =>
  Object.fromEntries(Object.entries(images).map(([address, image]) => [address, change(image)]))

/** The pictures of a text, by their addresses. */
export const picturesToKept = <Image extends ChatImage>(images: Record<string, Image>) =>
  mapped(images, toKept<Image>)
export const picturesFromKept = <Image extends KeptImage>(images: Record<string, Image>) =>
  mapped(images, fromKept<Image>)

/** A file to upload: one of the page, or one that lies on the disk. */
export type UploadFile = LocalFile | { name: string; size: number; path?: string; tempZip?: string }

/** The conversation that a file goes to. */
export interface UploadTarget {
  to: string
  type: string
  spaceId?: string
}

export interface FileTarget extends UploadTarget {
  entity?: object
  /** 1: files of the enterprise, 2: personal ones. */
  entityType?: number
  /** The bytes go to the storage itself. */
  directBucket?: boolean
  /** The folder among the conversation's files in which it is to lie. */
  dirId?: string
}

/** A piece of a message that holds texts and pictures. Until a picture is stored its `path` is its data address. */
export type ImageTextView =
  | { type: 'textView'; data: { text: string }; id: string }
  | {
      type: 'imageView'
      data: { path: string; name: string; size: number; width: number; height: number }
      id: string
    }

/** A message of texts and pictures. */
export interface ImageTextDraft extends UploadTarget {
  msgId: string
  /** What stands for it in lists. */
  content: string
  views: ImageTextView[]
  /** The pictures by their data addresses. */
  imageMap: Record<string, ChatImage>
  replyId?: string
  replyMessage?: unknown
  atuser?: string[]
  robotBusiness?: object
}
