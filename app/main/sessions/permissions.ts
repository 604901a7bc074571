import { type PermissionRequest } from '#runtime/types'

const granted = new Set<PermissionRequest['permission']>(['fullscreen', 'media', 'notifications', 'download'])

/** What web pages may do: meetings and videos work, the clipboard takes what they write and is never read. */
export const mayHave = ({ permission, name }: Pick<PermissionRequest, 'permission' | 'name'>): boolean =>
  granted.has(permission) || (permission === 'clipboard' && !/read/i.test(name))
