import { lang } from '#common/language'
import { logger } from '#common/logger'
import type { MenuItem } from '#web/base'
import { type MenuSubject, reportUBA } from './subject'

/** An item of the menu: which messages have it, and what it does. */
export interface Entry {
  label: string | ((subject: MenuSubject) => string)
  icon: string
  when: (subject: MenuSubject) => unknown
  click: (subject: MenuSubject) => unknown
  /** For the usage statistics. */
  report?: string
  /** Takes the place of everything above it. */
  replaces?: boolean
}

export function itemOf({ label: given, icon, click, report }: Entry, subject: MenuSubject): MenuItem {
  const label = lang(typeof given === 'string' ? given : given(subject))
  return {
    label,
    icon,
    type: 'normal',
    click() {
      if (report) reportUBA(report)
      Promise.resolve(click(subject)).catch((error: unknown) =>
        logger.warn({ message: '消息操作失败', extra: { label, error } }),
      )
    },
  }
}

/** A line between groups of items. */
export const separator = 'separator'

export function itemsOf(entries: (Entry | typeof separator)[], subject: MenuSubject): MenuItem[] {
  let items: MenuItem[] = []
  for (const entry of entries) {
    if (entry === separator) {
      if (items.length) items.push({ type: separator })
    } else if (entry.when(subject)) {
      if (entry.replaces) items = []
      items.push(itemOf(entry, subject))
    }
  }
  return items.at(-1)?.type === separator ? items.slice(0, -1) : items
}
