import type { LocalFile } from '#common/chatUploads'
import { makeImageThumbnails } from '#web/base'
import type { ComposerImage } from '#web/message/writing/records'

/** A picture with its smaller copies. Rejects when it cannot be read. */
export async function prepareImage(
  file: LocalFile,
  imageId: string = crypto.randomUUID(),
): Promise<ComposerImage> {
  return { file, ...(await makeImageThumbnails(file)), imageId, timestamp: Date.now() }
}
