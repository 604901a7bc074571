import { computed, onScopeDispose, ref, shallowRef, watch } from 'vue'
import { systemClock } from '#common/clock'
import { newestRequest } from '#common/newestRequest'
import { useBusEvents } from '#web/base'
import type { GroupRobot, OpenConversation } from '#web/message/writing/records'
import { type ShortcutCommand, getShortcutCommands } from './commands'
import { matchShortcut } from './matching'
import { type CommandHost, runCommand } from './runCommand'

/** The user sees what he has chosen before it happens. */
const pause = 200

/** What a text that begins with a slash offers. The text stays the composer's. */
export function useShortcuts(
  conversation: () => OpenConversation,
  robots: () => readonly GroupRobot[],
  host: CommandHost,
) {
  const commands = shallowRef<ShortcutCommand[]>([])
  /** What is looked for; empty while the picker is closed. */
  const sought = ref('')
  const view = computed(() => matchShortcut(sought.value, commands.value, robots()))
  const request = newestRequest(() => conversation().id)

  async function load(): Promise<void> {
    const isWanted = request.begin()
    const found = await getShortcutCommands(conversation().entity)
    if (isWanted()) commands.value = found ?? []
  }
  watch(
    () => conversation().id,
    () => {
      sought.value = ''
      commands.value = []
      void load()
    },
    { immediate: true },
  )

  /** They may have been out of reach when the conversation was opened. */
  const loadMissing = () => void (commands.value.length || load())
  useBusEvents({ 'win-focus': loadMissing, toggleBreakLine: isBroken => void (isBroken || loadMissing()) })

  let stop = () => {}
  onScopeDispose(() => stop())

  return {
    view,
    hasShortcuts: computed(() => commands.value.length > 0 || robots().length > 0),
    match(text: string) {
      if (text === '/') loadMissing()
      sought.value = text.startsWith('/') ? text : ''
    },
    close: () => void (sought.value = ''),
    /** With nothing left behind the slash the picker closes. */
    shorten: () => void (sought.value = sought.value.length > 1 ? sought.value.slice(0, -1) : ''),
    run(command: ShortcutCommand) {
      const place = conversation()
      sought.value = ''
      stop = systemClock.after(pause, () => void runCommand(place, command, host))
    },
  }
}
