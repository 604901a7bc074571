import type { SignedPart } from '../account/signature'
import type { Call } from './call'
import { type Refusal, type Reply, json } from './reply'

export type Handler = (call: Call) => unknown

export interface Route {
  handle: Handler
  /** Answered without a session. */
  open?: boolean
  /** What the request's signature covers; it must be there and right. */
  signed?: SignedPart
}

/** 'METHOD /path/:name' → what answers. A handler alone needs a session. */
export type Routes = Record<string, Handler | Route>

export const open = (handle: Handler): Route => ({ handle, open: true })
export const openSigned = (signed: SignedPart, handle: Handler): Route => ({ handle, signed, open: true })

/** The requests below one path prefix, with what they have in common. */
export interface Segment {
  prefix: string
  routes: Routes
  /** Runs before each handler that is not open; throws a refusal. */
  guard: (call: Call) => void
  answer: (data: unknown) => Reply
  refuse: (refusal: Refusal) => Reply
}

/** A segment of the portal: replies are {code, message, data}, callers have a session. */
export const portal = (prefix: string, ...routes: Routes[]): Segment => ({
  prefix,
  routes: Object.assign({}, ...routes) as Routes,
  guard: call => void call.member,
  answer: data => json({ code: 0, message: '', data }),
  refuse: ({ code, message, data, status }) => json({ code, message, data }, status),
})

/** A segment of the portal whose replies are bare. */
export const bare = (prefix: string, ...routes: Routes[]): Segment => ({
  ...portal(prefix, ...routes),
  answer: data => json(data),
})

interface Entry {
  segment: Segment
  route: Route
}

/** Clients escape the ids that they put into a path. */
function readSegment(text: string): string {
  try {
    return decodeURIComponent(text)
  } catch {
    return text
  }
}

/** Finds the route of a method and path; fixed paths win over those with `:names`. */
export function buildRouter(segments: Segment[]) {
  const fixed = new Map<string, Entry>()
  const patterns: { method: string; parts: string[]; entry: Entry }[] = []
  for (const segment of segments) {
    for (const [key, value] of Object.entries(segment.routes)) {
      const [method = '', path = ''] = key.split(' ')
      const entry = { segment, route: typeof value === 'function' ? { handle: value } : value }
      const full = segment.prefix + path
      if (full.includes('/:')) patterns.push({ method, parts: full.split('/'), entry })
      else fixed.set(`${method} ${full}`, entry)
    }
  }
  return (method: string, path: string): (Entry & { params: Record<string, string> }) | undefined => {
    const found = fixed.get(`${method} ${path}`)
    if (found) return { ...found, params: {} }
    const given = path.split('/')
    for (const pattern of patterns) {
      if (pattern.method !== method || pattern.parts.length !== given.length) continue
      const params: Record<string, string> = {}
      const fits = pattern.parts.every((part, index) => {
        const text = given[index] ?? ''
        if (!part.startsWith(':')) return part === text
        params[part.slice(1)] = readSegment(text)
        return text !== ''
      })
      if (fits) return { ...pattern.entry, params }
    }
  }
}
