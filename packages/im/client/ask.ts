import type { Callbacks } from './types'

/**
 * An operation that reports to callbacks, as a promise. It rejects with what `error` would hear, which may be nothing,
 * and stays open when no reply ever comes. What needs its `this` goes in as a function of its own.
 *
 *     const group = await ask(KWIMChat.getChatGroupInfo, { id })
 */
export const ask = <Options extends object, Result>(
  operation: (options: Options & Callbacks<Result>) => unknown,
  options: NoInfer<Omit<Options, keyof Callbacks>>,
): Promise<Result> =>
  new Promise((success, error) => {
    // what the operation throws has reached none of its callbacks
    Promise.resolve(operation({ ...options, success, error } as Options & Callbacks<Result>)).catch(error)
  })
