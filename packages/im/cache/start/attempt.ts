import type { KWIMChat } from '#im/client'

/** Begins one part of the start. Its failure is logged, and costs the others nothing. */
export function attempt(chat: Pick<KWIMChat, 'log'>, name: string, start: () => unknown): void {
  const fail = (err: unknown) => chat.log(`${name} Error.`, 0, err)
  try {
    void Promise.resolve(start()).catch(fail)
  } catch (err) {
    fail(err)
  }
}
