let root: ShadowRoot | undefined

/** The shell may be quicker than the document, which has no element yet in its first moment. */
function stand(host: Element) {
  if (document.documentElement) return document.documentElement.append(host)
  const observer = new MutationObserver(() => {
    observer.disconnect()
    document.documentElement.append(host)
  })
  observer.observe(document, { childList: true })
}

/**
 * What the shell lays over a window's page. It stands beside the body and under a closed root, so that page code
 * neither finds nor removes it.
 */
export function layer() {
  if (!root) {
    const host = document.createElement('div')
    host.dataset.runtimeLayer = ''
    host.style.cssText = 'all:initial;position:fixed;inset:0;z-index:2147483000;pointer-events:none'
    root = host.attachShadow({ mode: 'closed' })
  }
  if (!root.host.isConnected) stand(root.host)
  return root
}
