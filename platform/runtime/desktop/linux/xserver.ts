import { userInfo } from 'node:os'
import x11, { type XClient, type XDisplay, type XEvent } from 'x11'
import { RuntimeError } from '#runtime/errors'

const { createClient, eventMask } = x11

/** Names that the adapter uses, told by the server once at the start. */
const atomNames = [
  'CLIPBOARD',
  'INCR',
  'KORVANE_DATA',
  'MULTIPLE',
  'TARGETS',
  'TIMESTAMP',
  'UTF8_STRING',
  'WM_STATE',
  'image/png',
  'text/html',
  'text/plain',
  'text/plain;charset=utf-8',
  'text/uri-list',
  'x-special/gnome-copied-files',
  '_GTK_WORKAREAS_D0',
  '_MOTIF_WM_HINTS',
  '_NET_ACTIVE_WINDOW',
  '_NET_CLIENT_LIST',
  '_NET_SUPPORTING_WM_CHECK',
  '_NET_WM_DESKTOP',
  '_NET_WM_NAME',
  '_NET_WM_PID',
  '_NET_WM_STATE',
  '_NET_WM_STATE_ABOVE',
  '_NET_WM_STATE_DEMANDS_ATTENTION',
  '_NET_WM_STATE_FULLSCREEN',
  '_NET_WM_STATE_HIDDEN',
  '_NET_WM_STATE_MAXIMIZED_HORZ',
  '_NET_WM_STATE_MAXIMIZED_VERT',
  '_NET_WM_STATE_SKIP_PAGER',
  '_NET_WM_STATE_SKIP_TASKBAR',
  '_NET_WM_STATE_STICKY',
  '_NET_WM_USER_TIME',
  '_NET_WM_WINDOW_OPACITY',
  '_NET_WM_XAPP_PROGRESS',
  '_NET_WORKAREA',
] as const
type AtomName =
  | (typeof atomNames)[number]
  | 'ATOM'
  | 'CARDINAL'
  | 'STRING'
  | 'WINDOW'
  | 'WM_CLASS'
  | 'WM_HINTS'
  | 'WM_NAME'
  | 'WM_NORMAL_HINTS'
  | 'WM_SIZE_HINTS'
  | 'WM_TRANSIENT_FOR'
  | 'RESOURCE_MANAGER'

type Request<Answer> = (done: (error: Error | null, answer: Answer) => boolean) => void

/** One connection to the display, for all services that need it. */
export interface XServer {
  readonly client: XClient
  readonly display: XDisplay
  readonly root: number
  readonly atoms: Readonly<Record<AtomName, number>>
  /** A window of ours that never shows: it owns the clipboard. */
  readonly own: number
  /** Pixels for each point: the desktop has one factor for all displays. */
  readonly scale: number
  /** A request with an answer; rejects for instance when the window is gone. */
  ask<Answer>(request: Request<Answer>): Promise<Answer>
  /** Events told for the window. Answers the function that ends them. */
  on(window: number, listener: (event: XEvent) => void): () => void
  /** Asks the server for further events of the window. */
  select(window: number, ...masks: string[]): void
  deselect(window: number): void
  /** The whole value; empty when there is none. */
  property(window: number, name: AtomName): Promise<Buffer>
  /** A list of numbers; empty when there is none. */
  numbers(window: number, name: AtomName): Promise<number[]>
  /** An extension's requests; rejects when the server lacks it. */
  extension<Requests>(name: string): Promise<Requests>
  close(): void
}

/** A server that refuses somebody hangs up, often before he has finished his greeting. */
const isRefusal = ({ code, message }: NodeJS.ErrnoException) =>
  code === 'EPIPE' || code === 'ECONNRESET' || message.includes('closed before setup')

function whyNotOpen(error: Error) {
  const { DISPLAY, WAYLAND_DISPLAY } = process.env
  if (isRefusal(error)) {
    const { username } = userInfo()
    return `the display ${DISPLAY} refuses ${username}; who is signed in there allows it by: xhost +si:localuser:${username}`
  }
  const found = DISPLAY
    ? `the display ${DISPLAY} does not answer`
    : 'there is no display (DISPLAY is not set)'
  return WAYLAND_DISPLAY ? `${found}: on a Wayland desktop the client needs Xwayland` : found
}

const connect = () =>
  new Promise<XDisplay>((done, failed) => {
    const client = createClient((error, display) => {
      if (!error) return done(display)
      failed(new RuntimeError('NotSupported', whyNotOpen(error), { cause: error }))
    })
    // Windows of other programs vanish at any time: requests about them then fail, which is no news to anybody.
    client.on('error', () => {})
  })

export async function openXServer(): Promise<XServer> {
  const display = await connect()
  const { client } = display
  const root = display.screen[0]!.root
  const masks = new Map<number, number>()
  const listeners = new Map<number, Set<(event: XEvent) => void>>()

  const ask = <Answer>(request: Request<Answer>) =>
    new Promise<Answer>((done, failed) =>
      request((error, answer) => {
        if (error) failed(error)
        else done(answer)
        return true
      }),
    )
  client.on('event', event => {
    for (const listener of listeners.get(hearerOf(event) ?? own) ?? []) listener(event)
  })

  const atoms = { ...client.atoms } as Record<AtomName, number>
  await Promise.all(
    atomNames.map(async name => {
      atoms[name] = await ask<number>(done => client.InternAtom(false, name, done))
    }),
  )
  const own = client.AllocID()
  client.CreateWindow(own, root, -10, -10, 1, 1, 0, 0, 0, 0, { eventMask: eventMask.PropertyChange! })
  masks.set(own, eventMask.PropertyChange!)

  const property = async (window: number, name: AtomName) => {
    const parts: Buffer[] = []
    for (let offset = 0; ;) {
      const part = await ask<{ data: Buffer; bytesAfter: number }>(done =>
        client.GetProperty(0, window, atoms[name], 0, offset, 1 << 18, done),
      )
      parts.push(part.data)
      if (!part.bytesAfter) return Buffer.concat(parts)
      offset += part.data.length / 4
    }
  }
  const numbers = async (window: number, name: AtomName) => {
    const data = await property(window, name)
    return Array.from({ length: data.length >> 2 }, (_, at) => data.readUInt32LE(at * 4))
  }

  return {
    client,
    display,
    root,
    atoms,
    own,
    scale: scaleOf((await property(root, 'RESOURCE_MANAGER')).toString()),
    ask,
    on(window, listener) {
      const all = listeners.get(window) ?? new Set()
      listeners.set(window, all.add(listener))
      return () => {
        all.delete(listener)
        if (!all.size) listeners.delete(window)
      }
    },
    select(window, ...names) {
      const mask = names.reduce((sum, name) => sum | eventMask[name]!, masks.get(window) ?? 0)
      masks.set(window, mask)
      client.ChangeWindowAttributes(window, { eventMask: mask })
    },
    deselect(window) {
      masks.delete(window)
      client.ChangeWindowAttributes(window, { eventMask: 0 })
    },
    property,
    numbers,
    extension: name => ask(done => client.require(name, done as never)),
    close: () => client.terminate(),
  }
}

/** The window on which the event was asked for; about a window's children it is their parent. */
function hearerOf(event: XEvent) {
  if (event.name === 'SelectionNotify') return event.requestor
  return event.name === 'CreateNotify' ? event.parent : (event.event ?? event.wid)
}

/** Desktops tell their scale as dots per inch, 96 being 1. */
function scaleOf(resources: string) {
  const dots = Number(/^Xft\.dpi:\s*([\d.]+)/m.exec(resources)?.[1] ?? 96)
  return Math.max(1, Math.round((dots / 96) * 4) / 4)
}
