import type { NotificationRequest } from '#constant/channels/desktop'
import type { FileFilter, RegistryValues } from '#constant/channels/files'

/** A file's status as pages get it. */
export interface FileStatus {
  dev: number
  ino: number
  mode: number
  size: number
  atimeMs: number
  mtimeMs: number
  ctimeMs: number
  birthtimeMs: number
  isFile(): boolean
  isDirectory(): boolean
}

/** Bytes of a file, piece by piece. */
export interface FileStream {
  on(event: 'data', listener: (piece: Uint8Array) => void): this
  on(event: 'end' | 'close' | 'open', listener: () => void): this
  on(event: 'error', listener: (error: Error) => void): this
  pause(): this
  resume(): this
  destroy(): void
}

export interface StreamOptions {
  /** Most bytes of one piece. */
  highWaterMark?: number
  /** First and last byte, both included. */
  start?: number
  end?: number
}

export interface FolderRecord {
  path: string
  state?: string
  finishTime?: number
  percent?: number
  folderStatus?: number
  [field: string]: unknown
}

/** What `growl` takes. The click handler stays in the page. */
export interface GrowlRequest extends NotificationRequest {
  onclick?: (event: { currentTarget: { data: unknown } }) => void
  /** The sound plays only when this is false. */
  silent?: boolean
  renotify?: boolean
}

type Ended = (error: Error | null) => void

/**
 * Actions that run in the page's own process: they take functions in their data, and what is marked `Sync` is
 * there when the call returns.
 */
export interface LocalActions {
  'fs-exists'(data: { path: string; callback: (exists: boolean) => void }): void
  'fs-existsSync'(data: { path: string }): boolean
  'fs-statSync'(data: { path: string; options?: unknown }): FileStatus
  'fs-ensureFileSync'(data: { path: string }): void
  /** Text when the options name an encoding, else bytes. */
  'fs-readFileSync'(data: { path: string; options?: string | { encoding?: string } }): string | Uint8Array
  'fs-readdirSync'(data: { path: string }): string[]
  'fs-mkdir'(data: {
    path: string
    options?: { recursive?: boolean; mode?: number }
    callback?: (error: Error | null, path: string, existed: boolean) => void
  }): void
  'fs-writeFile'(data: { path: string; data: string | Uint8Array; callback?: Ended }): void
  /** Files and folders with their contents. */
  'fs-rm'(data: { path: string | string[] }): void
  'fs-zip'(data: {
    level?: number
    format?: 'zip'
    output: string
    directorys?: { path: string; name?: string }[]
    files?: { path: string; name?: string }[]
    close?: () => void
    error?: (error: Error) => void
  }): void
  'extract-zip'(data: {
    path: string
    options: { dir: string }
    success?: () => void
    error?: (error: Error) => void
  }): void
  'fs-file-chunk'(data: { path: string; options?: StreamOptions }): FileStream
  'fs-createReadStream'(data: {
    path: string
    options?: StreamOptions
    open?: () => void
    data?: (piece: Uint8Array) => void
    end?: () => void
    close?: () => void
    error?: (error: Error) => void
  }): FileStream
  /** A path that nothing has yet, its last segment without characters that a file name may not have. */
  'fs-unique-location'(data: {
    path: string
    isReplace?: boolean
    callback: (path: string, name: string) => void
  }): void
  'gen-empty-folder'(data: { folderList: FolderRecord[]; success?: (list: FolderRecord[]) => void }): void
  'mime-getType'(data: { path: string }): string | undefined
  'path-join'(data: { paths: string[] }): string
  'path-resolve'(data: { paths: string[] }): string
  'regedit-list'(data: {
    key: string
    callback: (error: Error | null, found?: Record<string, RegistryValues>) => void
  }): void
  'dialog-showOpenDialog'(data: {
    title?: string
    defaultPath?: string
    buttonLabel?: string
    filters?: FileFilter[]
    properties?: string[]
    callback: (answer: { result: { canceled: boolean; filePaths: string[] } }) => void
  }): void
  'dialog-showSaveDialog'(data: {
    title?: string
    defaultPath?: string
    /** `filePath` is empty when cancelled. */
    callback: (answer: { result: { filePath: string; dirname: string } }) => void
  }): void
  'shell-openItem'(data: { fullPath: string }): void
  'shell-showItemInFolder'(data: { fullPath: string }): void
  'clipboard-writeText'(data: { text?: string; type?: string }): void
  'clipboard-writeImage'(data: { url: string }): void
  'transcoding-getImageDataUrl'(data: {
    src: string
    isClipboard?: boolean
    scale?: number
    /** Most pixels of the long side. */
    limit?: number
    success?: (picture: string) => void
    error?: () => void
  }): void
  'notification-growl'(request: GrowlRequest): void
}
