import { formatTimestamp } from '#common/dateText'
import { lang } from '#common/language'
import { productConstants } from '#common/product'
import type { VersionIntroduction } from '#http/pile'

export interface VersionNotes extends Pick<VersionIntroduction, 'zhDesc' | 'twDesc' | 'enDesc'> {
  title: string
  time: string
}

export interface VersionYear {
  year: string
  versions: VersionNotes[]
}

/** The notes of each year, the newest year first. A version without a date belongs to none. */
export function groupByYear(introductions: VersionIntroduction[]): VersionYear[] {
  const years = new Map<string, VersionNotes[]>()
  for (const { vercode, created, zhDesc, twDesc, enDesc } of introductions) {
    const time = created ? formatTimestamp(created, 'yyyy-MM-dd') : ''
    if (!time) continue
    const title = `${lang(productConstants.appName)} v${vercode} ${lang('主要更新')}`
    const year = time.slice(0, 4)
    years.set(year, [...(years.get(year) ?? []), { title, time, zhDesc, twDesc, enDesc }])
  }
  return [...years]
    .map(([year, versions]) => ({ year, versions }))
    .toSorted((a, b) => Number(b.year) - Number(a.year))
}

/** The markup for the page's language. */
export const notesIn = ({ zhDesc, twDesc, enDesc }: VersionNotes, alias?: string) =>
  ({ en_US: enDesc, zh_TW: twDesc })[alias ?? ''] ?? zhDesc ?? ''
