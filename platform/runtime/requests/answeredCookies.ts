import type { Channel } from '#runtime/browser/connection'
import { readSetCookie } from '#runtime/requests/cookies'
import type { CookieJar } from '#runtime/types'

/**
 * Cookies that services give to own pages. The browser drops them, and tells of them apart from the answer that
 * brought them.
 */
export class AnsweredCookies {
  /** Addresses of calls without an answer, by the browser's number of the request. */
  readonly #calls = new Map<string, string>()
  readonly #kept = new Map<string, Promise<unknown>>()

  constructor(
    channel: Channel,
    private readonly jar: CookieJar,
  ) {
    // For debuggers the browser would hold every answer, and tell every body that goes out.
    const nothing = { maxTotalBufferSize: 0, maxResourceBufferSize: 0, maxPostDataSize: 1 }
    channel.tellBrowser('Network.enable', nothing)
    channel.on('Network.responseReceivedExtraInfo', ({ requestId, headers }) =>
      this.#take(requestId, headers),
    )
    channel.on('Network.loadingFailed', ({ requestId }) => void this.#calls.delete(requestId))
  }

  expect(requestId: string, url: string) {
    this.#calls.set(requestId, url)
  }

  #take(requestId: string, headers: Record<string, string>) {
    const url = this.#calls.get(requestId)
    this.#calls.delete(requestId)
    const lines = Object.entries(headers).find(([name]) => name.toLowerCase() === 'set-cookie')?.[1]
    if (!url || !lines) return
    const cookies = lines.split('\n').map(line => readSetCookie(line, url))
    const kept = cookies.filter(cookie => cookie !== undefined).map(cookie => this.jar.set(cookie))
    this.#kept.set(requestId, Promise.allSettled(kept))
  }

  /** Ends when those of the answer lie in the jar. */
  async keep(requestId: string) {
    await this.#kept.get(requestId)
    this.#kept.delete(requestId)
  }
}
