import { read } from '#runtime/messages/plainData'

/** What a page's runtime and the shell say to each other. Runs on both sides. */
export interface PageStart {
  id: number
  kind: 'own' | 'tab' | 'web' | 'guest'
  data?: unknown
  /** The number of the page that has opened this one and still holds its window. */
  opener?: number
}

export type FromPage =
  /** The first one: the page listens from now on. */
  | { type: 'hello' }
  | { type: 'send'; channel: string; args: unknown[] }
  | { type: 'invoke'; id: number; channel: string; args: unknown[] }
  /** To a question of the shell. */
  | ({ type: 'answer'; id: number } & Answer)

/** Nothing for what is no message: a web page can replace the functions with which its runtime writes them. */
export function readFromPage(text: string): FromPage | undefined {
  try {
    const message = read(text) as FromPage
    if (message.type === 'hello' || message.type === 'answer') return message
    return typeof message.channel === 'string' && Array.isArray(message.args) ? message : undefined
  } catch {
    return undefined
  }
}

/**
 * Its last piece travels another way, as the body of a request, and must not overtake what went before. So the body
 * begins with the number of pieces that the page has sent over its line, and a space.
 */
export interface SyncCall {
  channel: string
  args: unknown[]
}

export type ToPage =
  | { type: 'message'; channel: string; args: unknown[] }
  | ({ type: 'answer'; id: number } & Answer)
  /** The shell wants something of the page's runtime. */
  | { type: 'ask'; id: number; task: string; args: unknown[] }

export type Answer = { result?: unknown; error?: string }

/** Nobody answers there: the shell catches the request. */
export const syncAddress = 'https://shell.invalid/call'

/** Channels of the runtime itself begin so; no handler of the shell gets them. */
export const internal = 'runtime:'

/** Where own pages read local files: `<origin>/__file/<path>`. */
export const filePath = '/__file/'

/** Milliseconds for which the browser counts a click as the reason for what a page does. */
export const clickLasts = 5000

/** What a window shows until it is given a page: nothing, and no preload runs there. */
export const emptyPage = '/empty.html'

/** The first address of a web view says which one it is. */
export const guestAddress = (token: string) => `about:blank#${token}`

/** A notice of a page. The icon is a PNG. */
export interface NoticeContent {
  title: string
  body: string
  silent: boolean
  icon?: Uint8Array
}

/** Where a view lies in its window. */
export interface ViewPlace {
  bounds: { x: number; y: number; width: number; height: number }
  /** Kept distances to the window's edges: the view stretches with it, without the shell's help at each step. */
  right?: number
  bottom?: number
  visible: boolean
  level: number
}

/** What a page does with something of another page's window. `of` is the number by which that one has lent it, 0 the window. */
export interface WindowUse {
  of: number
  how: 'get' | 'set' | 'has' | 'remove' | 'names' | 'call' | 'make'
  name?: string
  args: Handed[]
}

/** What pages hand to each other then: values, copies, and numbers for what stays where it is. */
export type Handed =
  /** Missing for `undefined`. */
  | { value?: unknown }
  | { members: [name: string, member: Handed][]; isList: boolean }
  | { lent: number; kind: 'object' | 'function' | 'list' }
  | { yours: number }
  | { error: string }

export interface WindowQuestion {
  /** Later ones have higher numbers. */
  number: number
  /** The page that asks. */
  from: number
  /** Of both pages. */
  origin: string
  use: WindowUse
}

/** What pages hear of the windows that they have opened, and of the one that has opened them. */
export type WindowChange = 'shown' | 'loaded' | 'closed'
