import type { Stage } from '#runtime/desktop/headless'
import type { Clipboard } from '#runtime/types'

/** What a test plays and sees outside the pages of a client that runs as a process of its own. */
const callsOf = (stage: Stage) => ({
  /** Answers the next dialog: paths, a path, or the index of a button. */
  answer: (answer: string[] | string | number) => stage.answer(answer),
  press: (keys: string) => stage.press(keys),
  power: (event: Parameters<Stage['power']>[0]) => stage.power(event),
  setDisplays: (displays: Parameters<Stage['setDisplays']>[0]) => stage.setDisplays(displays),
  copy: (content: Parameters<Clipboard['write']>[0]) => stage.desktop.clipboard.write(content),
  chooseInTray(label: string) {
    const tray = stage.trays.at(-1)
    const id = tray?.menu.find(item => item.label === label)?.id
    if (id === undefined) throw new Error(`the tray's menu has no ${label}`)
    tray?.emit('menu', id)
  },
  setOpensFiles: (on: boolean) => void (stage.opensFiles = on),
  clickNotice: () => stage.notices.at(-1)?.click(),
  look: async () => ({
    dialogs: stage.dialogs.map(({ kind, options }) => ({ kind, ...options, parent: undefined })),
    notices: stage.notices.map(({ content, open }) => ({ ...content, open })),
    tray: stage.trays
      .filter(({ removed }) => !removed)
      .map(({ title, menu, iconChanges }) => ({ title, menu, iconChanges }))[0],
    opened: stage.opened,
    badge: stage.badge,
    keys: [...stage.keys.keys()],
    copied: await stage.desktop.clipboard.readText(),
    /** Its bytes. */
    copiedPicture: (await stage.desktop.clipboard.readImage())?.length ?? 0,
  }),
})
export type StageCalls = ReturnType<typeof callsOf>

interface StageCall {
  stage: keyof StageCalls
  id: number
  args: unknown[]
}
const isCall = (message: unknown): message is StageCall =>
  typeof message === 'object' && message !== null && 'stage' in message && 'args' in message

/** Only the process that started the client has this channel to it. */
export function obeyParent(stage: Stage) {
  if (!process.send) return
  const calls = callsOf(stage)
  process.on('message', (message: unknown) => {
    if (!isCall(message)) return
    const { id, args } = message
    const call = calls[message.stage] as (...values: unknown[]) => unknown
    Promise.resolve()
      .then(() => call(...args))
      .then(
        result => process.send?.({ id, result }),
        (error: Error) => process.send?.({ id, error: error.message }),
      )
  })
  // Listening alone keeps no client open.
  process.channel?.unref()
}
