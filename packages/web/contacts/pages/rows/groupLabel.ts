import { lang } from '#common/language'

/** What the service's numbers for kinds of groups are called. */
export function groupLabel(type: string | number): string {
  if (Number(type) === 2) return 'ISP'
  const names: Record<string, string> = { 1: '商机', 4: '夏令营' }
  const name = names[type]
  return name ? lang(name) : ''
}
