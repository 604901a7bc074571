/** An entry of a drop-down menu. What else it holds belongs to the caller and comes back with a click. */
export interface MenuEntry {
  name: string
  selected?: boolean
  children?: MenuEntry[]
  count?: number
  showLine?: boolean
  [field: string]: unknown
}

/** Epoch milliseconds; empty texts are open ends. */
export interface TimeWindow {
  startTime: number | ''
  endTime: number | ''
}

/** A category in the strip above to-dos, notices and what the user initiated. */
export interface CategoryNode extends MenuEntry {
  /** The row's id, or a name of its own as "all_first". */
  value: string
  /** What the strip shows of it while another one is chosen. */
  showName: string
  /** 0 at the first level. */
  pcid: string | number
  cid: string
  /** Every category that it covers: rows with the same code and source are one. */
  cids: string[]
  /** With those below it. */
  allCids?: string[]
  type: string
  children?: CategoryNode[]
  count: number
  selected: boolean
  /** "imageText" stands in the strip with an icon of its own, and its count beside it. */
  style?: 'imageText'
  icon?: string
  iconClass?: string
  iconTone?: 'process' | 'warning'
  showInlineCount?: boolean
}

/** A coloured label of a to-do. */
export interface TodoLabelRecord {
  type?: 'text' | 'imageText'
  text: string
  icon?: string
  color?: string
  tagColor?: string
  clickEnable?: boolean
}

/** How the lists of the message centre are sorted; the service keeps it for each member. */
export interface CentreSettings {
  todoSort?: ListOrder
  doneSort?: ListOrder
  workReadSort?: ListOrder
  alarmReadSort?: ListOrder
}

export interface ListOrder {
  sortFiled: string
  sortType: 'asc' | 'desc'
}
