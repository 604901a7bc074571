import { lang } from '#common/language'
import { confirm } from './components/confirm/confirm'
import { isPageCovered, uncoverPage } from './overlays'

const mayLose = () =>
  new Promise<boolean>(done => {
    const message = lang('您填写的内容尚未保存，是否离开？')
    confirm({ message, success: () => done(true), error: () => done(false) })
  })

/**
 * For what calls the user to another place from outside the page: a notice, a link. What stands before that place closes
 * first. Who would rather finish his form stays with it.
 */
export async function leadAway(go: () => unknown): Promise<void> {
  if (isPageCovered() && !(await uncoverPage(mayLose))) return
  await go()
}
