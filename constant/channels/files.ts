/** A file's status as it crosses to the page, which gives it its functions. */
export interface PlainFileStatus {
  dev: number
  ino: number
  mode: number
  size: number
  atimeMs: number
  mtimeMs: number
  ctimeMs: number
  birthtimeMs: number
  isFile: boolean
  isDirectory: boolean
}

export interface FileFilter {
  name: string
  extensions: string[]
}

export interface ArchivePart {
  path: string
  /** Folder in the archive; without one the contents lie at its top. */
  name?: string
}

export interface ArchivePlan {
  output: string
  /** 0 stores, 9 packs hardest. */
  level?: number
  directorys?: ArchivePart[]
  files?: ArchivePart[]
}

export interface RegistryValues {
  values: Record<string, { value: string | number | string[]; type: string }>
}

/** A file to fetch onto the disk. Its bytes come together beside its place, and go there when it is whole. */
export interface DownloadOrder {
  /** Names it in `fs-download-stop` and in what the page hears of it. */
  id: string
  url: string
  headers: Record<string, string>
  path: string
  /** The key of its `partPath`, for whoever goes on with it later. Without one a failure leaves nothing. */
  part?: string
  /** Goes on after the bytes that an earlier attempt left. */
  resume: boolean
  /** Of the file whose bytes those are: another one is fetched from its start. */
  version?: string
  /** What is there stays when the download is stopped. */
  keep: boolean
  /** What has the place by the end gives way. Otherwise the file goes beside it. */
  replaces: boolean
}

/**
 * How an attempt ended. `broken`: it began and can be tried again at once; `unreachable`: after a while;
 * `range`: from the start.
 */
export type DownloadOutcome =
  /** Where the file lies. */
  | { state: 'done'; path: string }
  | { state: 'stopped' | 'broken' | 'unreachable' | 'range' | 'partGone' }
  | { state: 'status'; status: number }
  | { state: 'folderDenied' | 'folderFailed' | 'fileFailed' | 'placeTaken' | 'diskFull' }
  /** The service answered with a reason in the place of the file. */
  | { state: 'refused' | 'failed'; message: string }

/** What lies at a path, links followed. */
export interface ScannedPath {
  /** "none": nothing, or nothing that can be read. */
  kind: 'file' | 'folder' | 'other' | 'none'
  /** Something may be there: the system did not say that there is nothing. */
  isUnreadable?: true
  size: number
  /** In milliseconds since 1970; `born` only where the system keeps it. */
  modified?: number
  born?: number
  /** Of a link that was not entered: where it leads. */
  target?: string
  /** Device and inode: the same for a file that was renamed, and for all ways to a folder. */
  uniqueId: string
  /** What lies in a folder; missing when it may not be read. */
  names?: string[]
}

/** What happened at a path of a watched folder. */
export interface WatchedChange {
  kind: 'add' | 'addDir' | 'change' | 'unlink' | 'unlinkDir' | 'error'
  path: string
  message?: string
}

/** Files for a page that waits: small ones. Named like the page-local actions that ask. */
export interface FileSyncs {
  'fs-existsSync'(path: string): boolean
  'fs-statSync'(path: string): PlainFileStatus
  'fs-ensureFileSync'(path: string): void
  /** Text when an encoding is given, else bytes. */
  'fs-readFileSync'(path: string, encoding?: string): string | Uint8Array
  'fs-readdirSync'(path: string): string[]
  'fs-rm'(paths: string[]): void
}

export interface FileInvokes {
  /** Whether the folder was there already. */
  'fs-mkdir'(path: string, options?: { recursive?: boolean; mode?: number }): boolean
  /** For a page that need not wait. */
  'fs-rm'(paths: string[]): void
  'fs-writeFile'(path: string, data: string | Uint8Array): void
  'fs-exists'(path: string): boolean
  'fs-readText'(path: string): string
  /** Files and folders, to another disk too. What is there already has to be removed before. */
  'fs-move'(from: string, to: string): void
  'fs-copy'(from: string, to: string): void
  /** The files below a folder, and whether each path is short enough for every program of Windows. */
  'fs-count'(path: string): { count: number; isWindowsSafe: boolean }
  /** In the order of the paths. Whoever walks a tree asks for one portion of it after another. */
  'fs-scan'(paths: string[], options?: { entersLinks?: boolean }): ScannedPath[]
  /** Tells with `fs-watch-change` what happens in a folder, from the answer on. The page names the watch. */
  'fs-watch'(id: string, folder: string): void
  'fs-watch-stop'(id: string): void
  /** The path, or one beside it. What is `taken` is nobody's yet, but promised. */
  'fs-unique-location'(path: string, taken?: string[]): string
  /** Where the page reads the file from, in pieces if it likes. */
  'fs-address'(path: string): { address: string; size: number }
  'fs-download'(order: DownloadOrder): DownloadOutcome
  'fs-download-stop'(id: string): void
  'fs-zip'(plan: ArchivePlan): void
  'extract-zip'(path: string, folder: string): void
  'regedit-list'(key: string): Record<string, RegistryValues>
  /** The picture, or its address on the web. */
  'clipboard-writeImage'(picture: Uint8Array | string): void
}

export interface FilePageMessages {
  /** Bytes that are there, those of earlier attempts included. Without a `total` the service has not said it. */
  'fs-download-progress': [progress: { id: string; loaded: number; total?: number; version?: string }]
  'fs-watch-change': [change: WatchedChange & { id: string }]
}
