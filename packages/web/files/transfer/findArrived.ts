import { isError, serviceApi } from '#http'
import { type LibraryFile } from '#http/file'
import { isLibraryFolder, libraryFileName } from '../library/libraryFileName'
import { type QueuedTransfer } from './transferQueue'

/** The library gives a file a number when its name is taken. */
const withoutNumber = (name: string) => name.replace(/(\(\d+\))+(?=(\.[^.]*)?$)/, '')

/** What lies at the place of an upload; nothing where it cannot be told. */
async function contentAt({ bindInfo }: QueuedTransfer, folders: readonly string[]) {
  const { dirId, groupId, dataFrom, ytenantId } = bindInfo
  let place = String(dirId || 0)
  for (const name of [...folders, undefined]) {
    const scope = { ytenantId, extend: { groupId, dataFrom } }
    const reply = await serviceApi.file.getFileInfoByBids({ ...scope, bids: place })
    if (isError(reply)) return
    const content = reply[place] ?? []
    if (name === undefined) return content.filter(item => !isLibraryFolder({ ...item }))
    const folder = content.find(item => isLibraryFolder({ ...item }) && libraryFileName({ ...item }) === name)
    if (!folder) return []
    place = folder.fid
  }
}

/**
 * The library may take a file in without our hearing of it. Sent once more it would stand there twice, so it is looked
 * for: among what has come since, for others may have files of its name.
 */
export class Arrivals {
  /** Folder of an upload → its files before the first of the upload came there. */
  private readonly before = new Map<string, Promise<LibraryFile[] | undefined>>()
  /** What is known to be another file of ours. */
  private readonly others = new Set<string>()

  /** Ids of what has the file's name already, when the library is about to take it in. */
  async namesakes(task: QueuedTransfer): Promise<string[] | undefined> {
    const path = (task.relativePath ?? task.name).split('/')
    const name = withoutNumber(path.pop()!)
    const key = [task.taskId, task.bindInfo.dirId, ...path].join('/')
    const asked = this.before.get(key) ?? contentAt(task, path)
    this.before.set(key, asked)
    const files = await asked
    if (!files) this.before.delete(key)
    return files?.flatMap(item => (withoutNumber(libraryFileName({ ...item })) === name ? item.fid : []))
  }

  note(fid: string | undefined) {
    if (fid) this.others.add(fid)
  }

  /** The file's id, when it has come. */
  async find(task: QueuedTransfer, size: number, namesakes: readonly string[]): Promise<string | undefined> {
    const path = (task.relativePath ?? task.name).split('/')
    const name = path.pop()!
    const files = await contentAt(task, path)
    const arrived = files?.filter(
      item =>
        Number(item.fileSize) === size &&
        !namesakes.includes(item.fid) &&
        !this.others.has(item.fid) &&
        withoutNumber(libraryFileName({ ...item })) === withoutNumber(name),
    )
    const isExact = (item: LibraryFile) => libraryFileName({ ...item }) === name
    return (arrived?.find(isExact) ?? arrived?.[0])?.fid
  }

  /** Nothing is on its way any more. */
  forget() {
    this.before.clear()
  }
}
