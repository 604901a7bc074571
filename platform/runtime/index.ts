export { startRuntime, takeBrowser } from '#runtime/runtime'
export { RuntimeError } from '#runtime/errors'
export type * from '#runtime/types'
