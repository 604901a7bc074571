import { createHash } from 'node:crypto'
import { setTimeout as sleep } from 'node:timers/promises'
import { isPlainDrawing } from '#constant/drawings'
import { manyPixels, pixelsOf } from '#constant/photographs'
import type { Core } from '#runtime/core'
import type { BrowserSession } from '#runtime/requests/session'
import type { RequestAnswer } from '#runtime/types'
import { WebPage } from '#runtime/pages/webPage'

/** Milliseconds. */
const idleFor = 10_000
/** What was late may have met a busy computer. */
const lateFor = 60_000
const mostKnown = 100

/** Where the page apart finds the one that it is to draw. */
const givenAddress = 'https://shell.invalid/given?'
const load = `async address => {
  const picture = new Image()
  picture.crossOrigin = 'anonymous'
  picture.src = address
  await new Promise((done, fail) => Object.assign(picture, { onload: done, onerror: fail }))
  const { naturalWidth: width, naturalHeight: height } = picture
  const longer = Math.max(width, height)
  const draw = async (scale, form) => {
    const canvas = new OffscreenCanvas(Math.ceil(width * scale), Math.ceil(height * scale))
    const pen = canvas.getContext('2d')
    pen.imageSmoothingQuality = 'medium'
    pen.drawImage(picture, 0, 0, canvas.width, canvas.height)
    return new Uint8Array(await (await canvas.convertToBlob(form)).arrayBuffer()).toBase64()
  }`

/**
 * As it looks, in its own size, and an icon sharp when it is shown larger. A million pixels take a tenth of a second, and
 * ten times that on a busy computer.
 */
const drawing = {
  type: 'image/svg+xml',
  mostBytes: 5_000_000,
  patience: 3000,
  script: `${load}
  const most = Math.min(Math.max(1024, longer), 4096) / longer
  const pixels = await draw(Math.min(Math.max(4, 512 / longer), most))
  const size = 'width="' + width + '" height="' + height + '"'
  return '<svg xmlns="http://www.w3.org/2000/svg" ' + size + '><image ' + size +
    ' preserveAspectRatio="none" href="data:image/png;base64,' + pixels + '"/></svg>'
}`,
}

/** Two million pixels do for any place among others. A strip is long, and a WebP has an end. */
const photograph = {
  type: 'image/png',
  mostBytes: Infinity,
  patience: 60_000,
  script: `${load}
  const scale = Math.min(Math.sqrt(2e6 / width / height), 16_000 / longer)
  return draw(scale, { type: 'image/webp', quality: 0.85 })
}`,
}
/** All its pixels, as programs take them from the clipboard. */
const original = {
  ...photograph,
  script: `${load}
  return draw(1)
}`,
}
/** Four bytes each, while it is made smaller. */
const mostPixels = 250_000_000

/**
 * A few lines of SVG can keep a page busy for ever, and a photograph for seconds. What is more than plain shapes, or
 * has very many pixels, is drawn by a page in a process of its own, which ends when it takes too long, and the client's
 * pages get what that one saw.
 */
export class Drawings {
  #page: WebPage | undefined
  #idle: ReturnType<typeof setTimeout> | undefined
  #isBusy = false
  #given: RequestAnswer | undefined
  #drawn = 0
  readonly #waiting: (() => Promise<void>)[] = []
  readonly #known = new Map<string, Promise<string | undefined>>()

  constructor(private readonly core: Core) {}

  /** What a page may be given for such a picture; nothing when no page bears it. */
  async bearable(type: string, body: Uint8Array): Promise<Uint8Array | string | undefined> {
    const isPlain = !/svg|multipart/i.test(type) || isPlainDrawing(Buffer.from(body).toString())
    return isPlain ? body : (await this.#show(drawing, body)) || undefined
  }

  /** The same for a page that shows it among others: a large one costs it as much as if it were shown large. */
  async small(type: string, body: Uint8Array) {
    const pixels = pixelsOf(body) ?? 0
    if (pixels <= manyPixels) return this.bearable(type, body)
    const shown = pixels <= mostPixels && (await this.#show(photograph, body))
    return shown ? Buffer.from(shown, 'base64') : undefined
  }

  /** As a PNG with all its pixels. Nobody else waits for it, so it is not kept. */
  async whole(picture: Uint8Array): Promise<Uint8Array> {
    const drawn = await this.#inTurn(original, picture)
    if (!drawn) throw new Error('no page can draw this picture')
    return Buffer.from(drawn, 'base64')
  }

  /** Base64 or another SVG. It is empty for one that takes too long, and nothing for what cannot be drawn. */
  #show(kind: typeof drawing, picture: Uint8Array): Promise<string | undefined> {
    const key = createHash('sha1').update(picture).digest('base64')
    const drawn = this.#known.get(key) ?? this.#inTurn(kind, picture)
    this.#known.delete(key)
    this.#known.set(key, drawn)
    if (this.#known.size > mostKnown) this.#known.delete(this.#known.keys().next().value!)
    void drawn.then(found => {
      if (!found) setTimeout(() => this.#known.delete(key), found === undefined ? 0 : lateFor).unref()
    })
    return drawn
  }

  #inTurn(kind: typeof drawing, picture: Uint8Array) {
    return new Promise<string | undefined>(done => {
      this.#waiting.push(async () => done(await this.#draw(kind, picture).catch(() => undefined)))
      if (!this.#isBusy) void this.#drawAll()
    })
  }

  /** The newest first: a chat full of those that take too long keeps no other page waiting. */
  async #drawAll() {
    this.#isBusy = true
    for (let next = this.#waiting.pop(); next; next = this.#waiting.pop()) await next()
    this.#isBusy = false
  }

  async #draw({ type, mostBytes, patience, script }: typeof drawing, body: Uint8Array) {
    if (body.length > mostBytes) return ''
    clearTimeout(this.#idle)
    if (this.#page?.closed !== false) this.#page = await this.#open()
    const page = this.#page
    this.#given = {
      status: 200,
      responseHeaders: { 'Content-Type': type, 'Access-Control-Allow-Origin': '*' },
      body,
    }
    try {
      const drawn = page.evaluate<string>(`(${script})('${givenAddress}${this.#drawn++}')`)
      const found = await Promise.race([drawn, sleep(patience, '', { ref: false })])
      if (found) return found
      // one that went with its window says nothing of the drawing
      const isLate = !page.closed
      page.close()
      return isLate ? '' : undefined
    } finally {
      this.#given = undefined
      this.#idle = setTimeout(() => page.close(), idleFor).unref()
    }
  }

  #session: BrowserSession | undefined
  async #open() {
    if (!this.#session) {
      this.#session = this.core.session('drawings')
      this.#session.onRequest(`${givenAddress}*`, () => this.#given)
    }
    const holder = await this.core.windows.anyPage()
    const page = new WebPage(this.core, 'guest', this.#session, undefined, holder)
    await page.enter()
    return page
  }
}
