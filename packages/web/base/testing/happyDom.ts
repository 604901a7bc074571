import { disableAutoUnmount } from '@vue/test-utils'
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

// A file may ask for it again: the files of a worker share their modules.
disableAutoUnmount()
