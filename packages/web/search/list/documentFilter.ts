/*
 * This holds the choice of document kinds and days in one reactive object and calls `search` when
 * a change makes a new search worthwhile. Ticks and a reset search at once; a day does so when
 * both ends are set and allowed. `codesOf` turns the ticks into the text for the service.
 */
import { reactive } from 'vue'
import { lang } from '#common/language'
import { Toast } from '#web/base'
import { startOfDay } from '#web/shared/search/days'

/**
 * The first entry carries the codes of all the others, so ticking it alone asks for everything.
 * `tick` relies on its standing first.
 */
const kinds = [
  ['全部', '2345678'],
  ['文字文档', '2'],
  ['表格文档', '3'],
  ['演示文档', '4'],
  ['PDF文档', '5'],
  ['图片', '6'],
  ['音视频', '7'],
  ['其他', '8'],
] as const

interface FileTypeFilter {
  label: string
  /** The service's codes, a digit each. */
  name: string
  value: boolean
}

/**
 * Fresh objects each time, because `tick` changes them in place.
 */
const allKinds = (): FileTypeFilter[] =>
  kinds.map(([label, name], index) => ({ label: lang(label), name, value: index === 0 }))

export interface DocumentFilter {
  fileType: FileTypeFilter[]
  /** "yyyy-MM-dd", or empty. */
  startTime: string
  endTime: string
}

/** The codes of the ticked kinds, as the service takes them. */
export const codesOf = ({ fileType }: DocumentFilter): string =>
  [...fileType.flatMap(({ name, value }) => (value ? name : [])).join('')].join()

/** Which documents are looked for. `search` looks again. */
export function useDocumentFilter(search: () => void) {
  const filter = reactive<DocumentFilter>({ fileType: allKinds(), startTime: '', endTime: '' })

  function tick(index: number) {
    const [all, ...others] = filter.fileType as [FileTypeFilter, ...FileTypeFilter[]]
    const ticked = filter.fileType[index]!
    ticked.value = !ticked.value
    // Counted after the toggle. From everything, ticking index 1 gives one of seven: the first
    // entry goes off and the code is "2".
    const few = others.filter(({ value }) => value).length
    // all of them, or none, is everything
    const isAll = (ticked === all && ticked.value) || few === 0 || few === others.length
    all.value = isAll
    // The single ticks are cleared, or `codesOf` would list their codes twice.
    if (isAll) for (const other of others) other.value = false
    search()
  }

  const complaints = {
    startTime: ['开始时间不能大于当前时间', '开始时间不能晚于截止时间'],
    endTime: ['截止时间不能大于当前时间', '截止时间不能早于开始时间'],
  } as const

  function chooseDay(which: 'startTime' | 'endTime', day: string) {
    // Set before the check, so that the comparison sees the new day beside the other one. Days
    // written as "yyyy-MM-dd" sort as text in the order of time.
    filter[which] = day
    const { startTime, endTime } = filter
    const [isFuture, isCrossed] = complaints[which]
    const complaint =
      startOfDay(day) > Date.now() ? isFuture : startTime && endTime && startTime > endTime && isCrossed
    if (complaint) {
      // Just the day chosen last is taken back, and no search follows.
      filter[which] = ''
      Toast(lang(complaint))
    } else if (startTime && endTime) search()
  }

  function reset() {
    // The object itself stays, since callers hold on to it.
    Object.assign(filter, { fileType: allKinds(), startTime: '', endTime: '' })
    search()
  }

  return { filter, tick, chooseDay, reset }
}
