import type { Channel } from '#runtime/browser/connection'

/** None may wait here for ever: what the browser has announced comes at once, if it comes. */
const mostAwaited = 20

/**
 * The windows that links, forms and frames of a web page open after a click. The browser counts each click once, and
 * says so before it asks for the window.
 */
export class Openings {
  readonly #asked: string[] = []

  /** Frames of other sites have processes of their own. They get these scripts, as those of the page's site do. */
  constructor(private readonly scripts: () => readonly { source: string; worldName?: string }[]) {}

  watch(channel: Channel) {
    channel.on('Page.windowOpen', ({ url, userGesture }) => {
      if (userGesture && this.#asked.push(url) > mostAwaited) this.#asked.shift()
    })
    channel.on('Target.attachedToTarget', ({ sessionId }) => {
      const frame = channel.connection.channel(sessionId)
      this.watch(frame)
      for (const script of this.scripts()) {
        frame.tellBrowser('Page.addScriptToEvaluateOnNewDocument', { ...script, runImmediately: true })
      }
      frame.tellBrowser('Runtime.runIfWaitingForDebugger')
    })
    channel.on('Target.detachedFromTarget', ({ sessionId }) => channel.connection.forget(sessionId))
    channel.tellBrowser('Page.enable')
    channel.tellBrowser('Target.setAutoAttach', {
      autoAttach: true,
      waitForDebuggerOnStart: true,
      flatten: true,
      filter: [{ type: 'iframe' }],
    })
  }

  /** Whether the user has clicked for it. Answers so once. */
  take(url: string) {
    const at = this.#asked.indexOf(url)
    if (at >= 0) this.#asked.splice(at, 1)
    return at >= 0
  }
}
