import { randomUUID } from 'node:crypto'
import type { Database } from 'better-sqlite3'
import type { Files } from '../im/files'

export interface Entry {
  fid: string
  /** The group that it belongs to, by its number. */
  library: string
  /** '0' at the top. */
  parent: string
  /** Without its extension. */
  title: string
  fileExt: string
  isFolder: number
  /** The newest version. */
  file: string
  size: number
  creator: string
  updated: number
}

export interface Place {
  library: string
  folder: string
  member: string
}

export const nameOf = ({ title, fileExt }: Pick<Entry, 'title' | 'fileExt'>) =>
  fileExt ? `${title}.${fileExt}` : title

export function splitName(name: string) {
  const point = name.lastIndexOf('.')
  return point > 0 && point < name.length - 1
    ? { title: name.slice(0, point), fileExt: name.slice(point + 1) }
    : { title: name, fileExt: '' }
}

/** Folders and files of the document libraries. */
export class Entries {
  constructor(
    private readonly database: Database,
    private readonly files: Files,
    private readonly now: () => number,
    /** Called with what has just come into a library's top folder. */
    private readonly onNew: (entry: Entry) => void,
  ) {}

  get(fid: string): Entry | undefined {
    return this.database.prepare<[string], Entry>('SELECT * FROM libraryEntry WHERE fid = ?').get(fid)
  }

  /** The one whose newest version is that file. */
  holding(file: string): Entry | undefined {
    return this.database.prepare<[string], Entry>('SELECT * FROM libraryEntry WHERE file = ?').get(file)
  }

  all(library: string): Entry[] {
    return this.database.prepare<[string], Entry>('SELECT * FROM libraryEntry WHERE library = ?').all(library)
  }

  everywhere(): Entry[] {
    return this.database.prepare<[], Entry>('SELECT * FROM libraryEntry').all()
  }

  children(library: string, parent: string): Entry[] {
    return this.database
      .prepare<[string, string], Entry>('SELECT * FROM libraryEntry WHERE library = ? AND parent = ?')
      .all(library, parent)
  }

  /** From its folder up to the top. */
  above({ parent }: Entry): Entry[] {
    const folder = this.get(parent)
    return folder ? [folder, ...this.above(folder)] : []
  }

  find = ({ library, folder }: Place, name: string): Entry | undefined =>
    this.children(library, folder).find(entry => nameOf(entry) === name)

  /** The folder of that path; those that are missing are made. */
  openFolder(place: Place, path: readonly string[]): string {
    const [title, ...rest] = path
    if (!title) return place.folder
    const known = this.children(place.library, place.folder).find(
      entry => entry.isFolder && entry.title === title,
    )
    const { fid } = known ?? this.addFolder(place, title)
    return this.openFolder({ ...place, folder: fid }, rest)
  }

  addFolder = (place: Place, title: string): Entry =>
    this.add(place, { fid: randomUUID(), title, fileExt: '', isFolder: 1, file: '', size: 0 })

  /** A stored file gets its place, and another name where its own is taken. */
  addFile(place: Place, file: string, name: string): Entry {
    const { title, fileExt } = splitName(name)
    const size = this.files.describe(file)?.size ?? 0
    const fid = this.get(file) ? randomUUID() : file
    return this.add(place, {
      fid,
      title: this.freeTitle(place, title, fileExt),
      fileExt,
      isFolder: 0,
      file,
      size,
    })
  }

  addVersion(fid: string, file: string): Entry | undefined {
    this.database
      .prepare('UPDATE libraryEntry SET file = ?, size = ?, updated = ? WHERE fid = ? AND isFolder = 0')
      .run(file, this.files.describe(file)?.size ?? 0, this.now(), fid)
    return this.get(fid)
  }

  rename(fid: string, { title, fileExt }: Pick<Entry, 'title' | 'fileExt'>): void {
    this.database
      .prepare('UPDATE libraryEntry SET title = ?, fileExt = ?, updated = ? WHERE fid = ?')
      .run(title, fileExt, this.now(), fid)
  }

  /** With all that lies in it. */
  remove(fid: string): void {
    const entry = this.get(fid)
    if (!entry) return
    for (const child of this.children(entry.library, fid)) this.remove(child.fid)
    this.database.prepare('DELETE FROM libraryRight WHERE fid = ?').run(fid)
    this.database.prepare('DELETE FROM libraryEntry WHERE fid = ?').run(fid)
  }

  private freeTitle(place: Place, title: string, fileExt: string): string {
    const taken = new Set(this.children(place.library, place.folder).map(nameOf))
    const numbered = (count: number) => (count ? `${title}(${count})` : title)
    let count = 0
    while (taken.has(nameOf({ title: numbered(count), fileExt }))) count++
    return numbered(count)
  }

  private add(
    { library, folder: parent, member: creator }: Place,
    own: Omit<Entry, 'library' | 'parent' | 'creator' | 'updated'>,
  ): Entry {
    const entry = { ...own, library, parent, creator, updated: this.now() }
    this.database
      .prepare(
        `INSERT INTO libraryEntry (fid, library, parent, title, fileExt, isFolder, file, size, creator, updated)
         VALUES (@fid, @library, @parent, @title, @fileExt, @isFolder, @file, @size, @creator, @updated)`,
      )
      .run(entry)
    if (parent === '0') this.onNew(entry)
    return entry
  }
}
