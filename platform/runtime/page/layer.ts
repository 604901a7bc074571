let root: ShadowRoot | undefined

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
  if (!root.host.isConnected) document.documentElement.append(root.host)
  return root
}
