import { action } from './action'

export const chatActions = {
  /** Who may do what with a file or folder of a group. */
  openPermissionDialog: action<{ entity: object; fid: string; title: string; entityType?: number }>(),
}
