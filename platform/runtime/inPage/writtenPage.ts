/** All that a page can do to the document of a window that it has opened, and that another process will show. */
export interface WrittenPage {
  document: Document
  /** As it stands now. */
  text(): string
}

/**
 * A document that runs nothing and loads nothing. What is written there, or done to its elements, becomes the text of
 * the one that does. `changed` hears of it, `own` are members that the document gets from its window.
 */
export function createWrittenPage(changed: () => void, own: object): WrittenPage {
  const parser = new DOMParser()
  let text = ''
  let page: Document | undefined
  let isOpen = false
  let isEdited = false
  const edited = () => {
    isEdited = true
    changed()
  }
  const observer = new MutationObserver(edited)

  /** Reading it after each line would take ever longer. */
  function read() {
    if (page) return page
    page = parser.parseFromString(text, 'text/html')
    observer.disconnect()
    observer.observe(page, { subtree: true, childList: true, attributes: true, characterData: true })
    return page
  }

  function settled() {
    if (page && (observer.takeRecords().length || isEdited)) {
      const { doctype, documentElement } = page
      text = (doctype ? new XMLSerializer().serializeToString(doctype) : '') + documentElement.outerHTML
    }
    isEdited = false
    return text
  }

  function write(...parts: unknown[]) {
    text = (isOpen ? settled() : '') + parts.join('')
    isOpen = true
    isEdited = false
    page = undefined
    changed()
  }

  const members = {
    ...Object.getOwnPropertyDescriptors(own),
    ...Object.getOwnPropertyDescriptors({
      write,
      writeln: (...parts: unknown[]) => write(...parts, '\n'),
      open() {
        write()
        return document
      },
      close: () => void (isOpen = false),
    }),
  }
  const document = new Proxy(Object.create(null, members) as Document, {
    get(known, name) {
      if (name in known) return Reflect.get(known, name) as unknown
      const value = Reflect.get(read(), name) as unknown
      return typeof value === 'function' ? value.bind(read()) : value
    },
    set: (known, name, value) => Reflect.set(name in known ? known : read(), name, value),
    has: (known, name) => name in known || name in read(),
  })
  return { document, text: settled }
}
