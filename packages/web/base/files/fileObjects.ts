import { readBeginning } from '#constant/readBeginning'
import { base64ToBytes } from '#common/base64'
import type { LocalFile } from '#common/chatUploads'
import { logger } from '#common/logger'
import { openFile, runCommand } from '#common/shell'

const pictureTypes = ['image/jpeg', 'image/png', 'image/jpg']
const pictureEndings = ['jpg', 'jpeg', 'png']

/** The text after the last dot; of a name without a dot, all of it. */
export const fileNameExtension = ({ name }: { name: string }) => name.slice(name.lastIndexOf('.') + 1)

/** Whether all of them are photos or drawings that stand still. */
export const isAllImageFiles = (files: readonly { type: string; name: string }[]) =>
  files.length > 0 &&
  files.every(
    file =>
      pictureTypes.includes(file.type) || pictureEndings.includes(fileNameExtension(file).toLowerCase()),
  )

export const readFileAsDataUrl = (file: Blob) =>
  new Promise<string>((done, fail) => {
    const reader = new FileReader()
    reader.onload = () => done(String(reader.result))
    reader.onerror = () => fail(reader.error ?? new Error('unreadable file'))
    reader.readAsDataURL(file)
  })

const nameOfNow = () => `${Date.now()}.png`

export function base64toFile(address: string, name = nameOfNow()): LocalFile | undefined {
  const [, type, content = ''] = /^data:([^;,]+);base64,(.*)$/s.exec(address) ?? []
  if (!type) {
    logger.error({ message: 'base64toFile: 入参不是合法的' })
    return undefined
  }
  return new File([base64ToBytes(content)], name, { type })
}

/** No picture has more. */
const mostBytes = 100_000_000

/** By this the shell knows that anybody may have named the address, and keeps the user's session from all but files. */
const asPicture = { Accept: 'image/*' }

async function download(address: string, name: string): Promise<LocalFile> {
  const response = await fetch(address, { headers: asPicture })
  if (!response.ok) throw new Error(`sourceToFile: 下载文件失败 (${response.status})`)
  const content = await readBeginning(response.body, mostBytes)
  if (content.length === mostBytes) throw new Error('sourceToFile: 文件过大')
  return new File([content], name, { type: response.headers.get('Content-Type') ?? '' })
}

/** The picture's size in pixels, on the file itself. One that cannot be read has none. */
async function measure(file: LocalFile) {
  const picture = await createImageBitmap(file).catch(() => undefined)
  if (!picture) return
  file.width = picture.width
  file.height = picture.height
  picture.close()
}

/** The file behind a web address or a data address. */
export async function sourceToFile(source: string, name = nameOfNow()): Promise<LocalFile | undefined> {
  const file = /^https?:\/\//i.test(source) ? await download(source, name) : base64toFile(source, name)
  if (file?.type.startsWith('image/')) await measure(file)
  return file
}

/** A file of the user's disk, which is read when it is needed. Nothing when it cannot be. */
export async function fileFromPath(
  path: string,
  name = path.split(/[\\/|]/).at(-1) ?? '',
): Promise<LocalFile | null> {
  try {
    const type = runCommand('mime-getType', { path }).result
    return Object.assign(new File([await openFile(path)], name, { type }), { path })
  } catch (error) {
    logger.warn({ message: '读取本地文件失败', extra: { path, error } })
    return null
  }
}
