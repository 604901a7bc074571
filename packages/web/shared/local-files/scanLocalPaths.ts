import type { ScannedPath } from '#constant/channels/files'
import { isHiddenFile } from '#constant/fileNames'
import { envFlags } from '#common/appConfig'
import { lang } from '#common/language'
import type { ScannedEntry } from '#common/library'
import { logger } from '#common/logger'
import { askShell } from '#common/shell'
import { TransferFileType } from '#common/transfer'
import { fileNameExtension } from '#web/base/files/fileObjects'

const { FILE, FOLDER } = TransferFileType
/** Paths in one question, so that the shell has time for others. */
const portion = 500

export const separator = envFlags.windows ? '\\' : '/'
export const baseName = (path: string) => path.slice(path.lastIndexOf(separator) + 1)
/** The top folder of a disk ends with a separator itself. */
export const inFolder = (folder: string, name: string) =>
  folder.endsWith(separator) ? `${folder}${name}` : `${folder}${separator}${name}`

type Given = Pick<ScannedEntry, 'path'> & Partial<ScannedEntry>
interface Found extends ScannedEntry {
  above?: Found
}

/** A folder that the user may not read: without its files the upload would only look complete. */
export class UnreadableFolder extends Error {
  constructor(path: string) {
    super(lang('无法读取“<%=name%>”，请检查权限设置', { name: path }))
  }
}

async function* statusOf(entries: readonly Found[]): AsyncGenerator<[Found, ScannedPath]> {
  for (let start = 0; start < entries.length; start += portion) {
    const part = entries.slice(start, start + portion)
    const found = await askShell(
      'fs-scan',
      part.map(({ path }) => path),
    )
    for (const [index, entry] of part.entries()) yield [entry, found[index]!]
  }
}

/** A link may lead to a folder above. */
function isInsideItself({ uniqueId, above }: Found) {
  for (let folder = above; folder; folder = folder.above) if (folder.uniqueId === uniqueId) return true
  return false
}

export const joined = (above: string | undefined, own: string | undefined, sign: string) =>
  above ? `${above}${sign}${own}` : own

function childOf(folder: Found, name: string): Found {
  return {
    path: inFolder(folder.path, name),
    name,
    relativePath: `${folder.relativePath}/${name}`,
    fileId: crypto.randomUUID(),
    pid: folder.fileId,
    bid: folder.fid,
    rootId: folder.rootId,
    uniqueId: '',
    size: 0,
    extension: '',
    parentPath: joined(folder.parentPath, folder.fid, ','),
    parentNamePath: folder.relativePath,
    above: folder,
  }
}

function describe(entry: Found, { kind, size, uniqueId }: ScannedPath) {
  const isFolder = kind === 'folder'
  Object.assign(entry, {
    uniqueId,
    fileType: isFolder ? FOLDER : FILE,
    extension: isFolder ? 'folder' : fileNameExtension(entry),
    size: entry.size || size,
  })
}

/** In folders, files need a name and an extension. */
const belongs = ({ name, above }: Found, { kind }: ScannedPath) =>
  kind === 'folder' || (kind === 'file' && (!above || name.lastIndexOf('.') > 0))

function topEntry(given: Given): Found {
  const relativePath = baseName(given.path)
  const fileId = given.fileId ?? crypto.randomUUID()
  return {
    name: relativePath,
    uniqueId: '',
    size: 0,
    extension: '',
    ...given,
    relativePath,
    fileId,
    rootId: given.rootId ?? fileId,
  }
}

/** What lies at these paths of the disk, folders with all in them. One that may not be read ends the scan. */
export async function scanLocalPaths(
  given: readonly Given[],
  { deep = true }: { deep?: boolean } = {},
): Promise<ScannedEntry[]> {
  const top = given.map(topEntry)
  const all: Found[] = [...top]
  for (let level = top; level.length;) {
    const next: Found[] = []
    for await (const [entry, status] of statusOf(level)) {
      if (status.kind === 'none') logger.error({ message: '文件信息获取失败', extra: { path: entry.path } })
      if (!belongs(entry, status)) continue
      describe(entry, status)
      if (isInsideItself(entry)) continue
      entry.above?.children?.push(entry)
      if (status.kind !== 'folder' || !deep) continue
      if (!status.names) throw new UnreadableFolder(entry.path)
      entry.children = []
      next.push(...status.names.filter(name => !isHiddenFile(name)).map(name => childOf(entry, name)))
    }
    all.push(...next)
    level = next
  }
  for (const entry of all) delete entry.above
  return top
}
