import type { PageRuntime } from '#constant/pageRuntime'
import type { PageStart } from '#runtime/messageForm'
import { connect } from '#runtime/page/port'

declare global {
  interface Element {
    /** Set by the window's page on the frames of own views, before they load. */
    runtimeStart?: PageStart
  }
}

/**
 * Runs before the code of every document, in frames too. Answers what the preload gets; nothing where none may
 * run: frames inside a page, and the empty document that comes before a page.
 */
export default function start(
  names: { send: string; receive: string },
  own: PageStart,
): PageRuntime | undefined {
  const globals = globalThis as unknown as Record<string, unknown>
  const send = globals[names.send] as ((text: string) => void) | undefined
  // The page must not find the way to the shell itself, only what its preload hands on.
  delete globals[names.send]
  const page = window.parent === window ? own : startOfView()
  if (!send || !page || location.href === 'about:blank') return
  return connect(page, send, receive =>
    Object.defineProperty(globals, names.receive, { value: receive, enumerable: false }),
  )
}

function startOfView() {
  try {
    return window.frameElement?.runtimeStart
  } catch {
    return undefined
  }
}
