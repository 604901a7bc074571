import { isSameSite } from '#constant/serviceOrigins'
import { type Channel, binary } from '#runtime/browser/connection'
import { joinHeaders, valueOf } from '#runtime/headers'
import type { Paused } from '#runtime/requests'

interface Form {
  url: string
  body: Uint8Array
  contentType?: string
  origin?: string
  withheld?: string[]
}

/** As requests name it: the place within the page stays with the browser. */
export const withoutPlace = (url: string) => url.replace(/#.*/s, '')

/** What the shell makes of a load that it has asked for: the request goes out as a form, or the answer is a download. */
export class PlannedLoad {
  #form?: Form
  #sent?: { requestId: string; url: string }
  #saved?: string

  get isForm() {
    return this.#form !== undefined
  }
  /** The next load of the address goes out as this. */
  sendForm(form: Form) {
    this.#form = { ...form, url: withoutPlace(form.url) }
  }
  takeForm({ requestId, request: { url, headers } }: Paused) {
    if (this.#form?.url !== url) return undefined
    const { body, contentType = 'application/x-www-form-urlencoded', origin, withheld = [] } = this.#form
    this.#form = undefined
    this.#sent = { requestId, url }
    const cookies = valueOf(headers, 'Cookie')?.split('; ') ?? []
    const sent = cookies.filter(pair => !withheld.some(name => pair.startsWith(`${name}=`)))
    return {
      postData: binary(body),
      headers: {
        'Content-Type': contentType,
        ...(origin && { Origin: origin }),
        ...(sent.length < cookies.length && { Cookie: sent.join('; ') }),
      },
    }
  }

  /** Whether the server of the form has it sent on to another site, where it must not act as the user either. */
  isLedAway({ requestId, redirectedRequestId, request }: Paused) {
    if (!this.#sent || this.#sent.requestId !== redirectedRequestId) return false
    this.#sent.requestId = requestId
    const [first, next] = [this.#sent.url, request.url].map(url => new URL(url).hostname)
    return request.method === 'POST' && !isSameSite(first!, next!)
  }

  /** The answer to the next load of the address is a download, whatever it says. */
  save(url: string) {
    this.#saved = url
  }
  isSaved(url: string) {
    return this.#saved === url
  }
  makeDownload(channel: Channel, { requestId, responseStatusCode, responseHeaders = [] }: Paused) {
    this.#saved = undefined
    if (responseStatusCode === undefined) return channel.tellBrowser('Fetch.continueResponse', { requestId })
    const name = 'Content-Disposition'
    const place = valueOf(responseHeaders, name)?.replace(/^\s*inline/i, 'attachment') ?? 'attachment'
    channel.tellBrowser('Fetch.continueResponse', {
      requestId,
      responseCode: responseStatusCode,
      responseHeaders: joinHeaders(responseHeaders, { [name]: place }),
    })
  }
}
