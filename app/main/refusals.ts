import type { Dialogs, Window } from '#runtime/types'

/** What the computer did not do for the user, said in the window where he asked for it. */
export const tellRefusal = (window: Window, message: string) => window.page.send('desktop-refused', message)

/** Whoever waits for a dialog that does not open takes it for cancelled, and the user for a dead button. */
export function sayWhenClosed(
  dialogs: Dialogs,
  tell: (error: unknown, parent: Window | undefined) => void,
): Dialogs {
  const telling =
    <Options extends { parent?: Window }, Answer>(ask: (options: Options) => Promise<Answer>) =>
    async (options: Options) => {
      try {
        return await ask(options)
      } catch (error) {
        tell(error, options.parent)
        throw error
      }
    }
  return {
    open: telling(options => dialogs.open(options)),
    save: telling(options => dialogs.save(options)),
    ask: telling(options => dialogs.ask(options)),
    askText: telling(options => dialogs.askText(options)),
  }
}
