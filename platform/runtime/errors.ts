import type { RuntimeErrorName } from '#runtime/types'

/** A refusal whose reason callers tell by `name`. */
export class RuntimeError extends Error {
  constructor(
    override readonly name: RuntimeErrorName,
    message: string,
    options?: ErrorOptions,
  ) {
    super(message, options)
  }
}
