import type { Push } from '#im/client'
import { notBuilt } from '../notBuilt'

/** Carries out what a push of the service says. */
export function onTransparentMessage(_push: Push): void {
  notBuilt('KWIMCache.onTransparentMessage')
}
