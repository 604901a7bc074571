import { KWIMCache } from '#im/cache'

/** The row then offers to try again. */
export const markFailed = (id: string, errorMessage?: string) =>
  void KWIMCache.getMessageManager().updateCache({ id, sendState: 'uploadError', errorMessage })
