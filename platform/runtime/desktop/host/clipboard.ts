/*
 * Turns clipboard reads and writes into calls on the host, with images crossing as base64 text and
 * html passing through the given pair of converters on its way in and out.
 */
import type { Host } from '#runtime/desktop/host/host'
import type { Clipboard } from '#runtime/types'

/** `html`: the form in which the system hands it on. */
export function createClipboard(
  host: Host,
  html = { write: (text: string) => text, read: (text: string) => text },
): Clipboard {
  const read = async (form: 'text' | 'html' | 'image') => {
    const found = await host.call('readClipboard', { form })
    // Null and lists become '', so a caller cannot tell a missing text from an empty one.
    return typeof found === 'string' ? found : ''
  }
  return {
    readText: () => read('text'),
    readHtml: async () => html.read(await read('html')),
    async readImage() {
      const image = await read('image')
      return image ? Buffer.from(image, 'base64') : undefined
    },
    async readFiles() {
      const files = await host.call('readClipboard', { form: 'files' })
      return Array.isArray(files) ? files : []
    },
    // Undefined markup stays out of the request, while '' is still converted and sent.
    write: ({ image, html: markup, ...content }) =>
      host.call('writeClipboard', {
        ...content,
        ...(markup !== undefined && { html: html.write(markup) }),
        ...(image && { image: Buffer.from(image).toString('base64') }),
      }),
    clear: () => host.call('writeClipboard', {}),
  }
}
