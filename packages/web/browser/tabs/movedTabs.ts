import { hearShell } from '#common/shell'
import type { TabItem } from './tabItem'

/** A tab that comes from another window may be here before the strip stands. */
const early: TabItem[] = []
let take = (tab: TabItem): unknown => early.push(tab)

hearShell({ 'browser.onlyAddTabTitle': tab => take(tab as unknown as TabItem) })

export function receiveTabs(receive: (tab: TabItem) => unknown) {
  take = receive
  early.splice(0).forEach(receive)
}
