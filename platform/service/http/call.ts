import type { IncomingHttpHeaders } from 'node:http'
import type { Backend } from '../backend'
import type { Session } from '../account/sessions'
import { badRequest } from './reply'

/** A request as it arrived, its body read whole. */
export interface Received {
  method: string
  path: string
  query: Record<string, string>
  headers: IncomingHttpHeaders
  body: Buffer
}

export type Fields = Record<string, unknown>

export const isFields = (value: unknown): value is Fields =>
  typeof value === 'object' && value !== null && !Array.isArray(value)

function parseBody({ headers, body }: Received): unknown {
  if (!body.length) return undefined
  const type = headers['content-type'] ?? ''
  if (type.startsWith('application/x-www-form-urlencoded')) {
    return Object.fromEntries(new URLSearchParams(body.toString('utf8')))
  }
  if (type.startsWith('multipart/') || type === 'application/octet-stream') return undefined
  try {
    return JSON.parse(body.toString('utf8'))
  } catch {
    throw badRequest('请求体不是有效的 JSON')
  }
}

/** One request on its way through a handler. */
export class Call {
  readonly query: Record<string, string>
  /** The parsed JSON or form body, whatever its shape. */
  readonly content: unknown

  constructor(
    readonly backend: Backend,
    readonly received: Received,
    /** What stood in the places of the route's `:names`. */
    readonly params: Record<string, string>,
  ) {
    this.query = received.query
    this.content = parseBody(received)
  }

  /** The body as a record; empty when it is something else. */
  get fields(): Fields {
    return isFields(this.content) ? this.content : {}
  }

  /** A field of the body, else of the query, as text; '' when there is none. */
  text(name: string): string {
    const value = this.fields[name] ?? this.query[name] ?? this.params[name]
    return typeof value === 'string' || typeof value === 'number' || typeof value === 'boolean'
      ? String(value)
      : ''
  }

  /** A list of texts or numbers in the body, as texts. */
  texts(name: string): string[] {
    return listOfTexts(this.fields[name])
  }

  /** The part of a list that the request asks for. */
  page<Item>(items: readonly Item[], usualSize = 20): Item[] {
    const size = Number(this.text('pageSize')) || usualSize
    const start = ((Number(this.text('pageNum')) || 1) - 1) * size
    return items.slice(start, start + size)
  }

  /** Who is asking. Without a live session the call is refused. */
  get session(): Session {
    return this.backend.sessions.of(this.received)
  }

  /** The id of the member who asks. Without one the call is refused. */
  get member(): number {
    return this.backend.sessions.memberOf(this.received) ?? this.session.member
  }
}

export const listOfTexts = (value: unknown): string[] =>
  Array.isArray(value)
    ? value.filter(item => typeof item === 'string' || typeof item === 'number').map(String)
    : []
