import { textOf } from '#common/json'
import { vuexBridge } from '#common/vuexBridge'
import { isError, serviceApi } from '#http'
import { getFileUserAuth } from '#http/callbacks/cloudFiles'
import type { LibraryFile } from '#http/file'
import { isLibraryFolder, libraryFileName } from '../library/libraryFileName'
import type { QueuedTransfer } from './transferQueue'

/** The library gives a file a number when its name is taken. */
const withoutNumber = (name: string) => name.replace(/(\(\d+\))+(?=(\.[^.]*)?$)/, '')
const nameOf = (item: LibraryFile) => withoutNumber(libraryFileName({ ...item }))

function placeOf({ relativePath, name, bindInfo }: QueuedTransfer) {
  const folders = (relativePath ?? name).split('/')
  const own = withoutNumber(folders.pop()!)
  return { name: own, folders, key: [bindInfo.dirId || 0, ...folders].join('/') }
}

/** The files at the place of an upload; nothing where it cannot be told. */
async function filesAt({ bindInfo }: QueuedTransfer, folders: readonly string[]) {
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

/** Whether the user himself has put a file there. A colleague's may have its name and size by chance. */
async function isOwn({ fid }: LibraryFile, { bindInfo: { entityType = 1, qzId } }: QueuedTransfer) {
  const { token: accessToken, member_id } = vuexBridge.getLogonUser() ?? {}
  const rights = await getFileUserAuth({ accessToken, fid, entityType, qz_id: qzId })
  return !isError(rights) && Boolean(member_id) && textOf(rights?.fileInfo?.creator) === member_id
}

/**
 * The library may take a file in without our hearing of it. Sent once more it would stand there twice, so it is looked
 * for. What may be another file is left alone: better two copies than one file less.
 */
export class Arrivals {
  /** Folder of an upload → its files before the first of the upload came there. */
  private readonly before = new Map<string, Promise<LibraryFile[] | undefined>>()
  /** Files of which nobody knows whether they have come, by place, name and size. */
  private readonly unheard = new Map<string, string>()
  private readonly known = new Set<string>()

  /** Ids of what has the file's name already, when the library is about to take it in. */
  async namesakes(task: QueuedTransfer): Promise<string[] | undefined> {
    const { name, folders, key } = placeOf(task)
    const place = `${task.taskId}/${key}`
    const asked = this.before.get(place) ?? filesAt(task, folders)
    this.before.set(place, asked)
    const files = await asked
    if (!files) this.before.delete(place)
    return files?.flatMap(item => (nameOf(item) === name ? item.fid : []))
  }

  asks(task: QueuedTransfer, size: number) {
    const { name, key } = placeOf(task)
    this.unheard.set(task.fileId, [key, name, size].join('/'))
  }

  hears({ fileId }: QueuedTransfer, fid?: string) {
    this.unheard.delete(fileId)
    if (fid) this.known.add(fid)
  }

  /** The file's id, when it is sure to have come. */
  async find(task: QueuedTransfer, size: number, namesakes: readonly string[]): Promise<string | undefined> {
    this.asks(task, size)
    const own = this.unheard.get(task.fileId)
    if ([...this.unheard.values()].filter(other => other === own).length > 1) return
    const { name, folders } = placeOf(task)
    const files = await filesAt(task, folders)
    const isNew = ({ fid }: LibraryFile) => !namesakes.includes(fid) && !this.known.has(fid)
    const alike =
      files?.filter(item => Number(item.fileSize) === size && nameOf(item) === name && isNew(item)) ?? []
    const areOwn = await Promise.all(alike.map(item => isOwn(item, task)))
    const [found, other] = alike.filter((_, index) => areOwn[index])
    return other ? undefined : found?.fid
  }

  /** Nothing is on its way any more. */
  rest() {
    this.before.clear()
  }
}
