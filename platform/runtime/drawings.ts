import { createHash } from 'node:crypto'
import { setTimeout as sleep } from 'node:timers/promises'
import { isPlainDrawing } from '#constant/drawings'
import type { Core } from '#runtime/core'
import { WebPage } from '#runtime/webPage'

/** Bytes. */
const longest = 5_000_000
/** Milliseconds. */
const patience = 3000
const idleFor = 10_000
/** What was late may have met a busy computer. */
const lateFor = 60_000
const mostKnown = 100

/**
 * As it looks, in its own size, and an icon sharp when it is shown larger. A million pixels take a tenth of a second, and
 * ten times that on a busy computer.
 */
const picture = `async bytes => {
  const drawing = new Image()
  drawing.src = 'data:image/svg+xml;base64,' + bytes
  await drawing.decode()
  const { naturalWidth: width, naturalHeight: height } = drawing
  const longer = Math.max(width, height)
  const most = Math.min(Math.max(1024, longer), 4096) / longer
  const scale = Math.min(Math.max(4, 512 / longer), most)
  const canvas = new OffscreenCanvas(Math.ceil(width * scale), Math.ceil(height * scale))
  canvas.getContext('2d').drawImage(drawing, 0, 0, canvas.width, canvas.height)
  const pixels = new Uint8Array(await (await canvas.convertToBlob()).arrayBuffer()).toBase64()
  const size = 'width="' + width + '" height="' + height + '"'
  return '<svg xmlns="http://www.w3.org/2000/svg" ' + size + '><image ' + size +
    ' preserveAspectRatio="none" href="data:image/png;base64,' + pixels + '"/></svg>'
}`

/**
 * A few lines of SVG can keep a page busy for ever. What is more than plain shapes is drawn by a page in a process of
 * its own, which ends when it takes too long, and the client's pages get what that one saw.
 */
export class Drawings {
  #page: WebPage | undefined
  #idle: ReturnType<typeof setTimeout> | undefined
  #isBusy = false
  readonly #waiting: (() => Promise<void>)[] = []
  readonly #known = new Map<string, Promise<string | undefined>>()

  constructor(private readonly core: Core) {}

  /** What a page may be given for such a picture; nothing when no page bears it. */
  async bearable(type: string, body: Uint8Array): Promise<Uint8Array | string | undefined> {
    const isPlain = !/svg|multipart/i.test(type) || isPlainDrawing(Buffer.from(body).toString())
    return isPlain ? body : (await this.#show(body)) || undefined
  }

  /** Another SVG. It is empty for one that takes too long, and nothing for what cannot be drawn. */
  #show(svg: Uint8Array): Promise<string | undefined> {
    const key = createHash('sha1').update(svg).digest('base64')
    const drawn = this.#known.get(key) ?? this.#inTurn(svg)
    this.#known.delete(key)
    this.#known.set(key, drawn)
    if (this.#known.size > mostKnown) this.#known.delete(this.#known.keys().next().value!)
    void drawn.then(found => {
      if (!found) setTimeout(() => this.#known.delete(key), found === undefined ? 0 : lateFor).unref()
    })
    return drawn
  }

  #inTurn(svg: Uint8Array) {
    return new Promise<string | undefined>(done => {
      this.#waiting.push(async () => done(await this.#draw(svg).catch(() => undefined)))
      if (!this.#isBusy) void this.#drawAll()
    })
  }

  /** The newest first: a chat full of those that take too long keeps no other page waiting. */
  async #drawAll() {
    this.#isBusy = true
    for (let next = this.#waiting.pop(); next; next = this.#waiting.pop()) await next()
    this.#isBusy = false
  }

  async #draw(svg: Uint8Array) {
    if (svg.length > longest) return ''
    clearTimeout(this.#idle)
    if (this.#page?.closed !== false) this.#page = await this.#open()
    const page = this.#page
    const bytes = Buffer.from(svg).toString('base64')
    try {
      const drawn = page.evaluate<string>(`(${picture})('${bytes}')`)
      const found = await Promise.race([drawn, sleep(patience, '', { ref: false })])
      if (found) return found
      // one that went with its window says nothing of the drawing
      const isLate = !page.closed
      page.close()
      return isLate ? '' : undefined
    } finally {
      this.#idle = setTimeout(() => page.close(), idleFor).unref()
    }
  }

  async #open() {
    const holder = await this.core.windows.anyPage()
    const page = new WebPage(this.core, 'guest', this.core.session('drawings'), undefined, holder)
    await page.enter()
    return page
  }
}
