/*
 * Follows a starting client through its debugging port without a test driver. It reads the port
 * from the profile, bridges the JSON of the socket to the CBOR that Connection speaks, finds the
 * main window among the targets and attaches to it. The caller then waits for an element with
 * sees, and can pass the point it gets to click.
 */
import { once } from 'node:events'
import { existsSync, readFileSync } from 'node:fs'
import { join } from 'node:path'
import { PassThrough, Writable } from 'node:stream'
import { WebSocket } from 'ws'
import { until } from '#common/testing/until'
import { decode, encode } from '#runtime/browser/cbor'
import { Connection } from '#runtime/browser/connection'

/** In the page: the middle of the element, once the picture with it has been drawn. */
async function drawn(selector: string) {
  // This function is sent to the page as source text, so it may use nothing from this module, only
  // its argument and the page's globals.
  const find = () => document.querySelector(selector)
  await new Promise<void>(done => {
    const observer = new MutationObserver(look)
    function look() {
      if (!find()) return
      observer.disconnect()
      done()
    }
    observer.observe(document, { subtree: true, childList: true, attributeFilter: ['class'] })
    // The element may be there already, and then no mutation would come to report it.
    look()
  })
  await new Promise(requestAnimationFrame)
  await scheduler.postTask(() => {}, { priority: 'user-blocking' })
  const { x, y, width, height } = find()!.getBoundingClientRect()
  return { x: x + width / 2, y: y + height / 2 }
}

async function connect(profile: string) {
  const file = join(profile, 'DevToolsActivePort')
  const [port, path] = await until('the debugging port', () => {
    const lines = existsSync(file) ? readFileSync(file, 'utf8').split('\n') : []
    // With fewer than two lines the file is not complete, so the result is false and the waiting
    // goes on.
    return lines.length > 1 && lines
  })
  const socket = new WebSocket(`ws://127.0.0.1:${port}${path}`)
  await once(socket, 'open')
  const input = new PassThrough()
  // The port speaks JSON alone.
  socket.on('message', text => input.write(encode(JSON.parse(String(text)) as object)))
  socket.on('error', error => input.destroy(error))
  // Each write is decoded by itself, so it must hold exactly one whole message.
  const output = new Writable({ write: (bytes, _, next) => socket.send(JSON.stringify(decode(bytes)), next) })
  return new Connection(output, input)
}

/**
 * Watches the main window of a starting client as its user does. A test driver would hold up each new page, and load
 * its own scripts into it.
 */
export async function watchMainWindow(profile: string) {
  const connection = await connect(profile)
  const { browser } = connection
  const targetId = await new Promise<string>(done => {
    // A target can be announced before it has its address, so later changes are heard too. Both
    // listeners stand before discovery is switched on, or the first announcements could be missed.
    for (const event of ['Target.targetCreated', 'Target.targetInfoChanged'] as const) {
      browser.on(event, ({ targetInfo: { type, url, targetId: id } }) => {
        if (type === 'app' && url.includes('index.html')) done(id)
      })
    }
    browser.tellBrowser('Target.setDiscoverTargets', { discover: true })
  })
  const { sessionId } = await browser.send('Target.attachToTarget', { targetId, flatten: true })
  const page = connection.channel(sessionId)

  return {
    async sees(selector: string) {
      const expression = `(${String(drawn)})(${JSON.stringify(selector)})`
      const answer = await page.send('Runtime.evaluate', {
        expression,
        awaitPromise: true,
        returnByValue: true,
      })
      // The element can vanish between its first sight and its measuring; find then gives null and
      // the page throws.
      if (answer.exceptionDetails) throw new Error(`${selector} has gone again`)
      return answer.result.value as Awaited<ReturnType<typeof drawn>>
    },
    click(point: { x: number; y: number }) {
      for (const type of ['mousePressed', 'mouseReleased'] as const) {
        page.tellBrowser('Input.dispatchMouseEvent', { type, ...point, button: 'left', clickCount: 1 })
      }
    },
  }
}
