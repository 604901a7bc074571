import {
  type FileEntry,
  type GroupName,
  type UpdateManifest,
  belongsTo,
  groupNames,
} from '#main/update/manifest'

/** Bits: each step adds its own to those before it. */
export const UPDATE_STATUS = { INIT: 1, COMPARED: 2, DOWNLOADED: 4, CHECKED: 8, UPDATED: 16 } as const
export const UPDATE_ACTIONS = { NONE: 0, DELETE: 1, ADD: 2, UPDATE: 3 } as const
export const UPDATE_TYPES = { NONE: 0, RELAUNCH: 2, REINSTALL: 4 } as const

export interface ChangedFile extends FileEntry {
  action: number
  status: number
}
export type Group = Record<string, ChangedFile>

/** How far an update is. It lies on the disk, so that the next run goes on there. */
export type UpdateRecord = {
  /** Of the manifest. */
  dateTime: string
  status: number
  updateType: number
  /** Bytes to fetch, and those that are there. */
  size: number
  sizeDownloaded: number
  publicPath: string
} & Record<GroupName, Group>

export const newRecord = ({ dateTime, publicPath = '' }: UpdateManifest): UpdateRecord => ({
  dateTime,
  status: UPDATE_STATUS.INIT,
  updateType: UPDATE_TYPES.NONE,
  size: 0,
  sizeDownloaded: 0,
  publicPath,
  updater: {},
  main: {},
  preload: {},
  renderers: {},
})

export const isFetched = ({ action }: ChangedFile): boolean => action !== UPDATE_ACTIONS.DELETE
export const has = ({ status }: ChangedFile, bit: number): boolean => (status & bit) !== 0
export const sumOf = (files: ChangedFile[]): number => files.reduce((sum, { size }) => sum + size, 0)

/** What an earlier run left, when it is of this manifest and says nothing else. */
export function goOnWith(stored: unknown, manifest: UpdateManifest): UpdateRecord | undefined {
  const record = stored as UpdateRecord | null | undefined
  if (record?.dateTime !== manifest.dateTime) return
  const isSound = groupNames.every(name =>
    Object.entries(record[name] ?? {}).every(
      ([key, file]) =>
        belongsTo(name, key) && (!isFetched(file) || manifest[name].files[key]?.digest === file.digest),
    ),
  )
  if (!isSound) return
  const fetched = groupNames.flatMap(name => Object.values(record[name] ?? {})).filter(isFetched)
  return {
    ...newRecord(manifest),
    ...record,
    publicPath: manifest.publicPath ?? '',
    status: Math.abs(record.status),
    sizeDownloaded: sumOf(fetched.filter(file => has(file, UPDATE_STATUS.DOWNLOADED))),
  }
}
