import type { Channel } from '#runtime/browser/connection'
import { clickLasts } from '#runtime/messageForm'
import { clientWorld } from '#runtime/preload'

/** None may wait here for ever: what the browser has announced comes at once, if it comes. */
const mostAwaited = 20

/** When the user has last pressed something in the frame, or 0. */
async function lastPress(channel: Channel, frameId: string) {
  const { executionContextId: contextId } = await channel.send('Page.createIsolatedWorld', {
    frameId,
    worldName: clientWorld,
  })
  const { result } = await channel.send('Runtime.evaluate', { contextId, expression: 'globalThis.lastPress' })
  const time = Number(result.value ?? 0)
  return Date.now() - time > clickLasts ? 0 : time
}

/**
 * The windows that links, forms and frames of a web page open after a click. The browser counts each click once, and
 * says so before it asks for the window.
 */
export class Openings {
  readonly #asked: string[] = []
  /** Links clicked with the middle button, or while a key was held. The browser does not say who has done so. */
  readonly #links = new Map<string, Promise<number>>()

  /** Frames of other sites have processes of their own. They get these scripts, as those of the page's site do. */
  constructor(private readonly scripts: () => readonly { source: string; worldName?: string }[]) {}

  watch(channel: Channel) {
    channel.on('Page.windowOpen', ({ url, userGesture }) => {
      if (userGesture && this.#asked.push(url) > mostAwaited) this.#asked.shift()
    })
    channel.on('Page.frameRequestedNavigation', ({ frameId, url, disposition }) => {
      if (disposition === 'currentTab') return
      const pressed = lastPress(channel, frameId).catch(() => 0)
      this.#links.set(url, pressed)
      void pressed.then(() => setTimeout(() => this.#links.delete(url), clickLasts).unref())
    })
    channel.on('Target.attachedToTarget', ({ sessionId }) => {
      const frame = channel.connection.channel(sessionId)
      this.watch(frame)
      for (const script of this.scripts()) {
        frame.tellBrowser('Page.addScriptToEvaluateOnNewDocument', { ...script, runImmediately: true })
      }
      frame.tellBrowser('Runtime.enable')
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

  /** When the user has clicked on the link, or 0. */
  async takeLink(url: string) {
    const pressed = this.#links.get(url)
    this.#links.delete(url)
    return (await pressed) ?? 0
  }
}
