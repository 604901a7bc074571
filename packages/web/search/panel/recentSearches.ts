import { ref } from 'vue'
import { getFontWidth } from '#common/scrolling'
import { storage, storageKeyStarts } from '#common/storage'
import { vuexBridge } from '#common/vuexBridge'

const rowWidth = 630
const mostRows = 3
const widestChip = 240
/** What a chip takes beside its text: margins at both sides, and the gap to the next one. */
const chipMargins = 44

function chipWidth(keyword: string) {
  const text = getFontWidth(keyword, '10px sans-serif') + 3 * keyword.length
  return text >= widestChip - chipMargins ? widestChip : text + chipMargins
}

/** How many of the chips fit in the rows that are there for them. */
export function countFitting(keywords: readonly string[], widthOf = chipWidth): number {
  let row = 1
  let used = 0
  for (const [before, keyword] of keywords.entries()) {
    const width = widthOf(keyword)
    if (used + width > rowWidth) {
      row++
      used = 0
    }
    if (row > mostRows) return before
    used += width
  }
  return keywords.length
}

/** Of the user in his present space. */
export function storageKeyOf(start: string): string {
  const { qz_id: space, member_id: member } = vuexBridge.getLogonUser() ?? {}
  return `${start}${space}_${member}`
}

export function readTexts(key: string): string[] {
  const stored = storage.get<unknown>(key)
  return Array.isArray(stored) ? stored.filter(text => typeof text === 'string') : []
}

/** What the user searched for before, the newest first. */
export function useRecentSearches(widthOf = chipWidth) {
  const key = storageKeyOf(storageKeyStarts.recentSearches)
  const recentSearchList = ref(readTexts(key))

  function save(keyword: string) {
    const list = keyword ? [keyword, ...recentSearchList.value] : recentSearchList.value
    recentSearchList.value = [...new Set(list)].slice(0, countFitting(list, widthOf))
    storage.set(key, recentSearchList.value)
  }

  function clear() {
    recentSearchList.value = []
    storage.remove(key)
  }

  return { recentSearchList, save, clear }
}
