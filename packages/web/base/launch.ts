import { type App, type AppContext, type Component, createVNode, render } from 'vue'

let context: AppContext | null = null

/** Launched views see the store, the language and the plug-ins of this application. */
export const setLaunchApp = (app: App) => {
  context = app._context
}

export interface Launched<Props> {
  /** Holds the view; a child of `container`. */
  element: HTMLElement
  update: (props: Partial<Props>) => void
  /** Unmounts the view. A second call does nothing. */
  close: () => void
}

export interface LaunchOptions {
  container?: Element
  closed?: () => void
}

/**
 * Shows a view from code: renders it into a new element of the page, in the context of the main application.
 * The view asks for its end by emitting "close".
 */
export function launch<Props extends object>(
  view: Component<Props>,
  props: Props,
  { container = document.body, closed }: LaunchOptions = {},
): Launched<Props> {
  const element = document.createElement('div')
  let current = props
  let open = true

  function close() {
    if (!open) return
    open = false
    render(null, element)
    element.remove()
    closed?.()
  }

  function draw() {
    const node = createVNode(view, { ...current, onClose: close })
    node.appContext = context
    render(node, element)
  }

  function update(changes: Partial<Props>) {
    if (!open) return
    current = { ...current, ...changes }
    draw()
  }

  container.append(element)
  draw()
  return { element, update, close }
}
