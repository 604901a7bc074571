import nodeConsole from 'node:console'
import { TextDecoderStream, TransformStream } from 'node:stream/web'
import { disableAutoUnmount } from '@vue/test-utils'
import { afterAll } from 'vitest'

/**
 * The sanitiser reads the names of nodes with the getter of their common prototype, where happy-dom says nothing. It
 * would then take every element for a forbidden one. Tests that ask for plain Node have no nodes at all.
 */
const names: Record<number, string> = { 3: '#text', 8: '#comment', 9: '#document', 11: '#document-fragment' }

if ('Node' in globalThis) {
  Object.defineProperty(Node.prototype, 'nodeName', {
    configurable: true,
    get(this: Node) {
      return this instanceof Element ? this.tagName : names[this.nodeType]
    },
  })
}

// Streams of Node and those of happy-dom do not flow into each other.
Object.assign(globalThis, { TextDecoderStream, TransformStream })

// Where happy-dom tells of failed requests. They belong to the test that runs, and are printed where it fails.
nodeConsole.error = globalThis.console.error

// A file may ask for it again: the files of a worker share their modules.
disableAutoUnmount()

/**
 * A toast ends by itself, perhaps later than the tests of its file: by then there is no document any more. What still
 * has a timer is dropped with the last test.
 */
const { clearTimeout: end } = globalThis
const timers = new Set<NodeJS.Timeout>()
let hasEnded = false
for (const name of ['setTimeout', 'setInterval'] as const) {
  const begin = globalThis[name] as (...args: unknown[]) => NodeJS.Timeout
  const beginUntilEnd = (...args: unknown[]) => {
    const timer = begin(...args)
    if (hasEnded) end(timer)
    else timers.add(timer)
    return timer
  }
  Object.assign(globalThis, { [name]: Object.assign(beginUntilEnd, begin) })
}
afterAll(() => {
  hasEnded = true
  for (const timer of timers) end(timer)
})
