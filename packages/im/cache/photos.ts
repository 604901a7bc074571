import { KWIMCache } from './cache'

/**
 * Where a photo is downloaded. `version` is the ending of a smaller one that the service keeps beside it. The address
 * holds the user's token, which changes: a known address is made anew.
 */
export function photoAddress(photo: string, version = ''): string {
  const { chat } = KWIMCache
  const address = chat.getFileUrl(chat.getFilePath(photo))
  if (!address || address.startsWith('data:') || address.endsWith(version)) return address ?? ''
  return address + version
}
