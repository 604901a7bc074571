/** A name that is taken at the place of an upload. */
export interface DuplicateFile {
  fileName: string
  duplicateFlag?: boolean
  /** The user may replace the file there. */
  canCoverNewVersionFlag?: boolean
  fid?: string
}

/** What becomes of a file whose name is taken. */
export const UploadType = { KEEP_BOTH: 1, REPLACE: 2, SKIP: 3 } as const
export type UploadTypeValue = (typeof UploadType)[keyof typeof UploadType]

export type Choices = ReadonlyMap<DuplicateFile, UploadTypeValue>

/** Those that may be replaced come first. */
export const sortedDuplicates = (files: readonly DuplicateFile[]) =>
  files.toSorted(
    (one, other) =>
      Number(other.canCoverNewVersionFlag ?? false) - Number(one.canCoverNewVersionFlag ?? false),
  )

/** One choice for several files: whatever may not be replaced is kept beside the other. */
export const choiceFor = (file: DuplicateFile, chosen: UploadTypeValue): UploadTypeValue =>
  chosen === UploadType.REPLACE && !file.canCoverNewVersionFlag ? UploadType.KEEP_BOTH : chosen

/** What is left to upload; a file that replaces another one carries its id. */
export function applyChoices<Item extends { name: string; fid?: string }>(
  items: readonly Item[],
  choices: Choices,
): Item[] {
  const byName = new Map([...choices].map(([file, chosen]) => [file.fileName, { file, chosen }]))
  return items.flatMap(item => {
    const { file, chosen } = byName.get(item.name) ?? {}
    if (chosen === UploadType.SKIP) return []
    return chosen === UploadType.REPLACE ? { ...item, fid: file?.fid } : item
  })
}
