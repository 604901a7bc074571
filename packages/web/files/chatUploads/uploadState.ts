import { KWIMCache } from '#im/cache'

/** The row then offers to try again. */
export const markFailed = (id: string) =>
  void KWIMCache.getMessageManager().updateCache({ id, sendState: 'uploadError' })
