/** Subscriptions. `on` and `once` answer the function that ends them. */
export interface Events<All extends Record<string, unknown[]>> {
  on<Name extends keyof All>(event: Name, listener: (...args: All[Name]) => void): () => void
  once<Name extends keyof All>(event: Name, listener: (...args: All[Name]) => void): () => void
}

/** An event that a listener can stop by calling `prevent` before it returns. */
export interface Preventable {
  prevent(): void
}

export interface Point {
  x: number
  y: number
}
export interface Size {
  width: number
  height: number
}
export interface Bounds extends Point, Size {}
