import { randomBytes } from 'node:crypto'
import { existsSync, readFileSync } from 'node:fs'
import { join } from 'node:path'
import type { PageStart } from '#runtime/messages/messageForm'
import type { PageKind } from '#runtime/types'

/** Names of the line to the shell in pages; nobody can guess them. */
const suffix = randomBytes(8).toString('hex')
export const lineNames = {
  send: `__send_${suffix}`,
  receive: `__receive_${suffix}`,
  /** By which frames tell of a key that they had no use for. */
  sendKey: `__sendKey_${suffix}`,
}

/** The client's code in web pages has a world of its own. */
export const clientWorld = 'client'

/** Built beside the other preloads; found from the built shell, else from the sources. */
const folder =
  ['../preload', '../../../dist/preload']
    .map(place => join(import.meta.dirname, place))
    .find(place => existsSync(join(place, 'runtime.js'))) ?? ''
const runtimeFile = join(folder, 'runtime.js')
const pageWorldFile = join(folder, 'pageWorld.js')

export class Preloads {
  readonly #texts = new Map<string, string>()

  constructor(readonly files: Partial<Record<PageKind, string>>) {}

  /** What runs in a page before its own code, in this order. */
  scripts(start: PageStart): { source: string; worldName?: string }[] {
    const source = this.#source(start)
    if (start.kind === 'own') return [{ source }]
    const inPage = `(() => {\n${this.#read(pageWorldFile)}\n__preload()\n})()`
    return [{ source, worldName: clientWorld }, { source: inPage }]
  }

  /** The runtime's part, then the preload of its kind. */
  #source(start: PageStart) {
    const file = this.files[start.kind]
    return `(() => {
${this.#read(runtimeFile)}
const runtime = __preload(${JSON.stringify(lineNames)}, ${JSON.stringify(start)});
if (!runtime) return;
${file ? `{${this.#read(file)}\n}` : ''}
})()`
  }

  #read(file: string) {
    const text = this.#texts.get(file) ?? readFileSync(file, 'utf8')
    this.#texts.set(file, text)
    return text
  }
}
