import { createWriteStream } from 'node:fs'
import { finished } from 'node:stream/promises'
import type { Channel } from '#runtime/browser/connection'

/** Records what the browser does; the answered function ends it and writes the file. */
export async function startTrace(browser: Channel, file: string) {
  await browser.send('Tracing.start', { transferMode: 'ReturnAsStream' })
  return async () => {
    const complete = new Promise<string>((done, fail) => {
      const end = browser.on('Tracing.tracingComplete', ({ stream }) => {
        end()
        if (stream) done(stream)
        else fail(new Error('the browser gave no trace'))
      })
    })
    await browser.send('Tracing.end')
    const handle = await complete
    const output = createWriteStream(file)
    for (let eof = false; !eof;) {
      const part = await browser.send('IO.read', { handle })
      output.write(Buffer.from(part.data, part.base64Encoded ? 'base64' : 'utf8'))
      eof = part.eof
    }
    browser.tellBrowser('IO.close', { handle })
    output.end()
    await finished(output)
  }
}
