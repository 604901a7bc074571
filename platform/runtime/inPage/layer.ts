let root: ShadowRoot | undefined

/** The shell may be quicker than the page's first element. */
const rootElement = () =>
  new Promise<Element>(done => {
    if (document.documentElement) return done(document.documentElement)
    const observer = new MutationObserver(() => {
      if (!document.documentElement) return
      observer.disconnect()
      done(document.documentElement)
    })
    observer.observe(document, { childList: true })
  })

/**
 * What the shell lays over a window's page. It stands beside the body and under a closed root, so that page code
 * neither finds nor removes it.
 */
export async function layer() {
  const element = await rootElement()
  if (!root) {
    const host = document.createElement('div')
    host.dataset.runtimeLayer = ''
    host.style.cssText = 'all:initial;position:fixed;inset:0;z-index:2147483000;pointer-events:none'
    root = host.attachShadow({ mode: 'closed' })
  }
  if (!root.host.isConnected) element.append(root.host)
  return root
}
