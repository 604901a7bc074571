/** What a page's runtime and the shell say to each other. Runs on both sides. */
export interface PageStart {
  id: number
  kind: 'own' | 'tab' | 'web' | 'guest'
  data?: unknown
}

/**
 * From a page. `count` tells how many messages the page had sent before: a synchronous call travels another way
 * and must not overtake them.
 */
export type FromPage =
  | { type: 'send'; channel: string; args: unknown[] }
  | { type: 'invoke'; id: number; channel: string; args: unknown[] }
  | { type: 'sync'; count: number; channel: string; args: unknown[] }

export type ToPage =
  | { type: 'message'; channel: string; args: unknown[] }
  | { type: 'answer'; id: number; result?: unknown; error?: string }

export type SyncAnswer = { result?: unknown; error?: string }

/** Nobody answers there: the shell catches the request. */
export const syncAddress = 'https://shell.invalid/call'

/** Channels of the runtime itself begin so; no preload and no handler of the shell gets them. */
export const internal = 'runtime:'
