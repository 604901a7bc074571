import { lang } from '#common/language'
import { isAgreed } from './components/confirm/confirm'
import { isPageCovered, uncoverPage } from './overlays'

/** Whether the user gives up what he has filled in. */
export const mayLose = () => isAgreed({ message: lang('您填写的内容尚未保存，是否离开？') })

/**
 * For what calls the user to another place from outside the page: a notice, a link. What stands before that place closes
 * first. Who would rather finish his form stays with it.
 */
export async function leadAway(go: () => unknown): Promise<void> {
  if (isPageCovered() && !(await uncoverPage(mayLose))) return
  await go()
}
