export interface PluginCall {
  id: number
  name: string
  values: readonly unknown[]
  /** The plug-in gets a function as the last value; what it calls it with is `heard`. */
  hears?: boolean
}

export type PluginMessage =
  | { id: number; result: unknown }
  | { id: number; error: string }
  | { heard: unknown }
  /** From a stand-in of our own: the page that it wants to have shown, or none. */
  | { page: string | null }
