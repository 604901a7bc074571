import type { ShownPage } from '#runtime/pages/page'

/** Own pages run the package's scripts alone: none that stands in markup, and none that is made of a text. */
const rules = [
  "script-src 'self'",
  "worker-src 'self' blob:",
  "object-src 'none'",
  "base-uri 'none'",
  "form-action 'none'",
].join('; ')

const headThere = `new Promise(done => {
  if (document.head) return done()
  const look = (_changes, observer) => {
    if (!document.head) return
    observer.disconnect()
    done()
  }
  new MutationObserver(look).observe(document, { childList: true, subtree: true })
})`

/** Answers whether the document has escaped the rules for installed apps, which let no text become markup. */
const addRules = `(() => {
  const meta = document.createElement('meta')
  try {
    meta.innerHTML = ''
  } catch {
    return false
  }
  document.head.prepend(Object.assign(meta, { httpEquiv: 'Content-Security-Policy', content: ${JSON.stringify(rules)} }))
  return true
})()`

/**
 * The browser's strict rules for installed apps would keep own pages from their services, so it passes over all rules
 * when a document comes, and over those of the document too. It gets them here. Another one that comes between these
 * commands has the strict ones, and is loaded again.
 */
export async function guardContent(page: ShownPage): Promise<void> {
  const { channel } = page.heldFrames
  await page.evaluate(headThere)
  channel.tellBrowser('Page.setBypassCSP', { enabled: false })
  const added = page.evaluate<boolean>(addRules)
  channel.tellBrowser('Page.setBypassCSP', { enabled: true })
  if (!(await added)) page.reload()
}
