export interface IMFileRecord {
  /** The stored file's id or address. */
  path?: string
  name?: string
  size?: number
  fileDigest?: string
  albumId?: string
  isSticker?: boolean
  stickerId?: string
  isFavSticker?: boolean
  stickerName?: string
  location?: unknown
  width?: number
  height?: number
  attachId?: string
  id?: string
  fid?: string
  fileSysVersion?: number
  fileEdit?: boolean
  fileShareCode?: string
  original?: 0 | 1
}

/** Taken over as they are, whenever a record has them. */
const plainFields = [
  'albumId',
  'isSticker',
  'stickerId',
  'isFavSticker',
  'stickerName',
  'location',
  'width',
  'height',
  'id',
  'fid',
  'fileSysVersion',
  'fileEdit',
  'fileShareCode',
] as const

/** The content of a file, image or sticker message. */
export class IMFile implements IMFileRecord {
  path = ''
  name = ''
  size = 0
  readonly from = 0
  fileDigest = ''
  declare albumId?: string
  declare isSticker?: boolean
  declare stickerId?: string
  declare isFavSticker?: boolean
  declare stickerName?: string
  declare location?: unknown
  declare width?: number
  declare height?: number
  /** What the file is downloaded by. */
  declare attachId?: string
  declare id?: string
  declare fid?: string
  declare fileSysVersion?: number
  declare fileEdit?: boolean
  declare fileShareCode?: string
  /** 1 for an image that is sent at full size. */
  declare original?: 0 | 1
  /** The name's extension. The first name decides. */
  declare type?: string

  constructor(record?: IMFileRecord) {
    this.build(record)
  }

  build(record: IMFileRecord = {}): void {
    this.path = record.path || this.path
    this.name = record.name || this.name
    this.size = record.size || this.size
    this.fileDigest = record.fileDigest || this.fileDigest
    for (const field of plainFields) if (record[field]) Object.assign(this, { [field]: record[field] })
    const attachId = record.attachId || record.path
    if (attachId) this.attachId = attachId
    if (record.original === 0 || record.original === 1) this.original = record.original
    if (!this.name || this.type !== undefined) return
    this.name = this.name.trim()
    this.type = /^.+\.(\w+)$/s.exec(this.name)?.[1] ?? ''
  }
}
