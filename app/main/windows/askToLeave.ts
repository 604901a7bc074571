import type { BrelWindow, Shell } from '#main/types'

/** A page that holds something of the user's is left by his word alone. `title` says which one, where it may be hidden. */
export async function askToLeave(
  { runtime, getLang }: Pick<Shell, 'runtime' | 'getLang'>,
  window: BrelWindow | undefined,
  title = '',
): Promise<boolean> {
  if (!window || window.isDestroyed()) return true
  const answer = await runtime.desktop.dialogs.ask({
    type: 'question',
    message: [getLang('确定离开此网站？'), title].filter(Boolean).join('\n'),
    buttons: [getLang('离开'), getLang('取消')],
    default: 0,
    cancelled: 1,
    parent: window.nativeWindow,
  })
  return answer === 0
}
