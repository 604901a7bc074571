import { KWIMCache } from '#im/cache'

const owner = () => KWIMCache.chat.getUserNode()

/** Writes down what an upload needs, so that its message can be sent after a restart. It goes with the message. */
export const keepUpload = (id: string, upload: object) =>
  void KWIMCache.kept.put('upload', owner(), id, upload)

export const keptUpload = <Upload>(id: string) => KWIMCache.kept.get<Upload>('upload', owner(), id)
