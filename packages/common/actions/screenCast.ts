import { type Attributes } from '../records'
import { action } from './action'

/** A cast of this screen. Without a code the user enters one. */
export interface CastOptions {
  code?: string
  isAuto?: boolean | number
  isTip?: boolean | number
  requestId?: string
}

export const screenCastActions = {
  startBjCast: action<CastOptions>(),
  /** Casts this screen, as another program or an assistant asks. */
  castByCommand: action<Attributes>(),
  stopScreenCast: action(),
  /** Whether this tenant's members may cast to the meeting provider's rooms. */
  isTencentCastSupported: action<string, boolean>(),
}
