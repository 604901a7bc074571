import type { Attributes } from '../records'
import { action } from './action'

export const screenCastActions = {
  /** Casts this screen, as another program or an assistant asks. */
  castByCommand: action<Attributes>(),
  stopScreenCast: action(),
}
