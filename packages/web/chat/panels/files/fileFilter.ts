export const allKinds = '1,2,3,4,5,6,7,8'

/** The kinds as the service numbers them. */
export const fileKinds: [label: string, kind: string][] = [
  ['全部', allKinds],
  ['文件夹', '1'],
  ['文字文档', '2'],
  ['表格文档', '3'],
  ['演示文档', '4'],
  ['PDF文档', '5'],
  ['图片', '6'],
  ['音视频', '7'],
  ['其他', '8'],
]

export interface Uploader {
  id: string
  name: string
}

/** What the user has chosen. */
export interface FileFilter {
  kinds: string[]
  uploaders: Uploader[]
  /** First and last day, "yyyy-MM-dd". */
  days: readonly string[]
}

export const emptyFilter = (): FileFilter => ({ kinds: [allKinds], uploaders: [], days: [] })

/** The kinds after a click on one of them. All single ones together are "all", and so is none. */
export function toggleKind(chosen: readonly string[], kind: string): string[] {
  if (kind === allKinds) return [allKinds]
  const single = chosen.filter(one => one !== allKinds)
  const next = single.includes(kind) ? single.filter(one => one !== kind) : [...single, kind]
  return next.length && next.length < fileKinds.length - 1 ? next : [allKinds]
}

const secondsOf = (day: string, time: string) => Math.floor(new Date(`${day}T${time}`).getTime() / 1000)

/** The filter in the words of the service. */
export function filterQuery({ kinds, uploaders, days }: FileFilter) {
  const [from, to] = days
  return {
    fileExtTypeList: kinds.join(),
    creatorList: uploaders.map(({ id }) => id).join(),
    startTime: from && to ? secondsOf(from, '00:00:00') : '',
    endTime: from && to ? secondsOf(to, '23:59:59') : '',
  }
}

export function isFiltering(filter: FileFilter): boolean {
  const { fileExtTypeList, creatorList, startTime } = filterQuery(filter)
  return fileExtTypeList !== allKinds || creatorList !== '' || startTime !== ''
}
