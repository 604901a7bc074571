import { shallowReactive } from 'vue'
import type { Router } from 'vue-router'

const sectionOf = (router: Router) => router.currentRoute.value.path.split('/')[2]

/** The page that the user wants to see, whose address the service has yet to tell, and where he waits for it. */
const awaited = shallowReactive(new WeakMap<Router, { outline: string; section?: string }>())

/** The picture of the awaited page. None once the user has gone to another section. */
export function awaitedOutline(router: Router): string | undefined {
  const page = awaited.get(router)
  return page && page.section === sectionOf(router) ? page.outline : undefined
}

export const stopAwaiting = (router: Router) => void awaited.delete(router)

/** By the time `open` has the address, the user may want another page, or be in another section. */
export async function awaitPage(
  router: Router,
  outline: string,
  open: (isWanted: () => boolean) => Promise<void>,
) {
  const own = { outline, section: sectionOf(router) }
  awaited.set(router, own)
  const isNewest = () => awaited.get(router) === own
  try {
    await open(() => isNewest() && own.section === sectionOf(router))
  } finally {
    if (isNewest()) stopAwaiting(router)
  }
}
