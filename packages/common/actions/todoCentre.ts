import { action } from './action'

export const todoCentreActions = {
  /** The widget of to-dos on the desktop asks for something. */
  todoWidgeHandle: action<{ type: string; data?: unknown }>(),
}
