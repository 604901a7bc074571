/**
 * Records that travel between the rooms of the client and belong to one further right. Each is declared as
 * far as others read it; the owner's class fits into it.
 */

/** A person, group, public account or assistant that one can write to. `type` is the kind of conversation. */
export interface Conversation {
  id: string
  type: string
}

export interface Message {
  id: string
  /** The conversation's other side. */
  oppositeId?: string
  type?: string
  contentType?: string
  content?: unknown
  customData?: unknown
}

export interface Group {
  id: string
  name?: string
}

export interface Robot {
  robotId?: string
  name?: string
}

/** A notice that the service pushes; its fields depend on its kind, and whoever reads one checks it. */
export type Push = Readonly<Record<string, unknown>>

/** The record inside a push that tells what changed. */
export type Attributes = Readonly<Record<string, unknown>>
