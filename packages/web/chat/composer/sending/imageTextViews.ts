import type { ChatImage, ImageTextView } from '#common/chatUploads'
import { KWIMCache } from '#im/cache'
import { IMFile } from '#im/client'
import { sourceToFile } from '#web/base'
import { imageMap } from '#web/message/writing/imageMap'
import type { EditorOperation, ImageEmbed } from '#web/message/writing/records'

/** The picture behind a thumbnail. One that nobody kept is as good as its thumbnail. */
export async function imageBehind({ url }: ImageEmbed): Promise<ChatImage> {
  const known = imageMap.get(url)
  if (known) return known
  const file = await sourceToFile(url)
  if (!file) throw new Error('unreadable picture')
  return { file }
}

async function imageView(embed: ImageEmbed, id: string): Promise<ImageTextView> {
  const { file } = await imageBehind(embed)
  const { name, size, width = 0, height = 0 } = file
  // of a stored picture the address holds the user's token, which is nobody else's business
  const path = KWIMCache.chat.getFilePath(embed.url)
  const { from: _from, attachId: _attachId, ...data } = new IMFile({ path, name, size, original: 1 })
  return { type: 'imageView', data: { ...data, width, height }, id }
}

/** Texts and pictures in their order. Blanks between pictures are left out. */
export async function imageTextViews(content: readonly EditorOperation[], id: string) {
  const views = content.map(({ insert }) => {
    if (typeof insert !== 'string') return imageView(insert.image, id)
    const text = insert.trim()
    return text ? ({ type: 'textView', data: { text }, id } as const) : undefined
  })
  return (await Promise.all(views)).filter(view => view !== undefined)
}
