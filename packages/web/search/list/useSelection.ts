import { computed, ref, shallowRef, watch } from 'vue'
import type { CategoryKey, SearchHit } from '../types'

/** A row that is on show. */
export interface Row {
  type: CategoryKey
  /** Its place in its category. */
  index: number
  hit: SearchHit
}

const keyFields: Partial<Record<CategoryKey, string>> = {
  contacts: 'memberId',
  outerMember: 'memberId',
  g_apps: 'serviceCode',
  documents: 'fid',
  schedule: 'sid',
  JIRA: 'key',
  dept: 'deptId',
}

/** Tells the hits of a category apart, also when a search has replaced their records. */
const keyOf = ({ type, hit }: Row) =>
  (hit as unknown as Record<string, unknown>)[
    keyFields[type] ?? (type === 'message' && 'key' in hit ? 'key' : 'id')
  ]

const isSame = (one: Row, other: Row) => one.type === other.type && keyOf(one) === keyOf(other)

/** The row that Enter opens. It is the first one until the user has moved, and then stays with what it stood on. */
export function useSelection(rows: () => readonly Row[]) {
  const current = shallowRef<Row>()
  const hasMoved = ref(false)
  /** Where the list was scrolled to. */
  const start = shallowRef<SearchHit>()
  const firstRow = () => rows().find(({ hit }) => hit === start.value) ?? rows()[0]

  const place = computed(() => {
    const { value } = current
    if (!value) return -1
    const at = rows().findIndex(row => row.index === value.index && isSame(row, value))
    return at < 0 ? rows().findIndex(row => isSame(row, value)) : at
  })
  const selected = computed(() => rows()[place.value])

  watch([rows, start], () => {
    if (!hasMoved.value) current.value = firstRow()
  })

  return {
    selected,
    hasMoved,
    startAt: (hit: SearchHit) => void (start.value = hit),
    /** For another keyword or tab. Nothing is selected until there are rows for it. */
    forget() {
      hasMoved.value = false
      current.value = start.value = undefined
    },
    selectFirst() {
      hasMoved.value = false
      current.value = firstRow()
    },
    /** Up and down stop at the ends. */
    move(step: 1 | -1) {
      const all = rows()
      if (!all.length) return
      hasMoved.value = true
      current.value = all[Math.min(Math.max(place.value + step, 0), all.length - 1)]
    },
    /** By the pointer. Rows that pass under a resting one are not meant. */
    point(row: Row, { movementX, movementY }: MouseEvent) {
      if (!movementX && !movementY) return
      hasMoved.value = true
      current.value = row
    },
  }
}
