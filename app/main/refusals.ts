import type { Shell } from '#main/types'
import type { Dialogs, Window } from '#runtime/types'

/** What the computer did not do for the user, said in the window where he asked for it. */
export const tellRefusal = (window: Window, message: string) => window.page.send('desktop-refused', message)

/** Of a computer that does not allow the program which serves the client there. */
export const plainDesktop = '这台电脑不允许 PowerShell，所以没有托盘图标和系统对话框，每次启动都需要登录'

const toldKey = 'plain-desktop-told'

/** The user reads once what he will miss. */
export async function tellOfPlainDesktop(
  { configuration, getLang }: Pick<Shell, 'configuration' | 'getLang'>,
  window: Window,
) {
  if (configuration().get(toldKey)) return
  tellRefusal(window, getLang(plainDesktop))
  await configuration().set(toldKey, true)
}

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
