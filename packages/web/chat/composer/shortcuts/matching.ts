import { lang } from '#common/language'
import type { GroupRobot } from '#web/message/writing/records'
import { type ShortcutCommand, nameOf } from './commands'

export interface ShortcutRow {
  key: string
  name: string
  command?: ShortcutCommand
  robot?: GroupRobot
  /** It only heads those below it. */
  isTitle?: boolean
}

export interface ShortcutView {
  rows: ShortcutRow[]
  /** Tabs are shown for a slash alone; a word finds whatever has it in its name. */
  kind: 'all' | 'found' | 'parts'
  /** Whose parts they are. */
  command?: ShortcutCommand
}

const commandRow = (command: ShortcutCommand, index: number): ShortcutRow => {
  const name = nameOf(command)
  return { key: `${index}${name}`, name, command }
}
export const commandRows = (commands: readonly ShortcutCommand[]) => commands.map(commandRow)
export const robotRows = (robots: readonly GroupRobot[]): ShortcutRow[] =>
  robots.map(robot => ({ key: robot.id, name: robot.name, robot }))

const titled = (title: string, rows: ShortcutRow[]): ShortcutRow[] =>
  rows.length ? [{ key: title, name: lang(title), isTitle: true }, ...rows] : []

/** What a text that begins with a slash asks for: "/", "/word" or "/command/word". Nothing when there is no such thing. */
export function matchShortcut(
  text: string,
  commands: readonly ShortcutCommand[],
  robots: readonly GroupRobot[],
): ShortcutView | undefined {
  if (!text.startsWith('/') || (!commands.length && !robots.length)) return
  const [first = '', second, ...others] = text.slice(1).split('/')
  if (others.length) return
  if (second !== undefined) {
    const command = commands.find(one => nameOf(one) === first)
    const rows = commandRows(command?.instruction ?? []).filter(({ name }) => name.includes(second))
    return rows.length ? { kind: 'parts', rows, command } : undefined
  }
  if (!first) return { kind: 'all', rows: commandRows(commands) }
  const has = ({ name }: ShortcutRow) => name.includes(first)
  const parts = commands.flatMap(({ instruction = [] }) => instruction)
  const rows = [
    ...titled('应用指令', commandRows(commands).filter(has)),
    ...titled('操作指令', commandRows(parts).filter(has)),
    ...titled('机器人', robotRows(robots.filter(({ flagType }) => !flagType)).filter(has)),
  ]
  return rows.length ? { kind: 'found', rows } : undefined
}
