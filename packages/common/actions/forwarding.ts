import type { CopiedFile } from './files'
import { action } from './action'

/** A conversation that gets what is sent on. A person goes by `member_id`, all others by `id`. */
export interface ForwardTarget {
  id?: string
  member_id?: string
  type?: string
  name?: string
  groupName?: string
  messageText?: string
}

export const forwardingActions = {
  /** Lets the user choose to whom something is sent on, and shows him what that is. */
  pickForwardTargets: action<string, ForwardTarget[]>(),
  /** Copies files for a conversation. Answers with the copies by the ids of their files. */
  forwardFile: action<
    { target: ForwardTarget; source?: object; fids: string[] },
    { fromFidData?: Record<string, CopiedFile> }
  >(),
  /** Several messages as one record. Answers with those who got it. */
  mergeForwardWithFiles: action<
    {
      members: readonly ForwardTarget[]
      messages: readonly object[]
      entity?: object
      title?: string
      id?: string
    },
    ForwardTarget[]
  >(),
  /** A picture, given as its data address. Answers with those who got it. */
  sendImageToTargets: action<{ targets: readonly ForwardTarget[]; image: string }, ForwardTarget[]>(),
  /** Sends what the user wrote beside the choice. */
  sendForwardNote: action<ForwardTarget>(),
}
