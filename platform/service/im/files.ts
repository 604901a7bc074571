import { randomUUID } from 'node:crypto'
import type { Database } from 'better-sqlite3'
import { readDocument } from '../office/read'

export interface StoredFile {
  id: string
  name: string
  type: string
  data: Buffer
  thumbnail: Buffer | null
  /** What a document of an office program says. */
  text?: string | null
}

const textIn = ({ name, data, text }: Pick<StoredFile, 'name' | 'data' | 'text'>) =>
  text ?? readDocument(name, data) ?? null

/** Files that members send each other. */
export class Files {
  constructor(
    private readonly database: Database,
    private readonly now: () => number,
  ) {}

  store(file: Omit<StoredFile, 'id'>, owner: string): string {
    const id = randomUUID()
    this.database
      .prepare(
        'INSERT INTO file (id, name, type, owner, ts, data, thumbnail, text) VALUES (?, ?, ?, ?, ?, ?, ?, ?)',
      )
      .run(id, file.name, file.type, owner, this.now(), file.data, file.thumbnail, textIn(file))
    return id
  }

  /** A file that was only ever sent is changed where it lies. */
  change(id: string, { name, type, data, text }: Omit<StoredFile, 'id'>): void {
    this.database
      .prepare('UPDATE file SET type = ?, data = ?, text = ?, ts = ? WHERE id = ?')
      .run(type, data, textIn({ name, data, text }), this.now(), id)
  }

  /** Without its bytes. */
  describe(id: string) {
    return this.database
      .prepare<[string], { name: string; size: number; ts: number }>(
        'SELECT name, length(data) AS size, ts FROM file WHERE id = ?',
      )
      .get(id)
  }

  get(id: string): StoredFile | undefined {
    return this.database
      .prepare<[string], StoredFile>('SELECT id, name, type, data, thumbnail, text FROM file WHERE id = ?')
      .get(id)
  }

  /** Nothing for pictures, archives and the like. */
  textOf(id: string): string | undefined {
    const { text, data } = this.get(id) ?? {}
    return text ?? (data?.includes(0) ? undefined : data?.toString('utf8'))
  }
}
