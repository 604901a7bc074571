import type { Channel } from '#runtime/browser/connection'

/** None may wait here for ever: what the browser has announced comes at once, if it comes. */
const mostAwaited = 20

/**
 * The windows that links, forms and frames of a web page open after a click. The browser counts each click once, and
 * says so before it asks for the window.
 */
export class Openings {
  readonly #asked: string[] = []

  watch(channel: Channel) {
    channel.on('Page.windowOpen', ({ url, userGesture }) => {
      if (userGesture && this.#asked.push(url) > mostAwaited) this.#asked.shift()
    })
    // Frames of other sites have processes of their own.
    channel.on('Target.attachedToTarget', ({ sessionId }) =>
      this.watch(channel.connection.channel(sessionId)),
    )
    channel.on('Target.detachedFromTarget', ({ sessionId }) => channel.connection.forget(sessionId))
    channel.tellBrowser('Page.enable')
    channel.tellBrowser('Target.setAutoAttach', {
      autoAttach: true,
      waitForDebuggerOnStart: false,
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
