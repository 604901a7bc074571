import { type ChatImage, type KeptImage, fromKept, toKept } from '#common/chatUploads'
import { KWIMCache } from '#im/cache'

const owner = () => KWIMCache.chat.getUserNode()

/** Writes down what an upload needs, so that its message can be sent after a restart. It goes with the message. */
export const keepUpload = (id: string, upload: object) =>
  void KWIMCache.kept.put('upload', owner(), id, upload)

export const keptUpload = <Upload>(id: string) => KWIMCache.kept.get<Upload>('upload', owner(), id)

const mapped = <From, To>(images: Record<string, From>, change: (image: From) => To) =>
  Object.fromEntries(Object.entries(images).map(([address, image]) => [address, change(image)]))

export const picturesToKept = (images: Record<string, ChatImage>) => mapped(images, toKept)
export const picturesFromKept = (images: Record<string, KeptImage>) => mapped(images, fromKept)
