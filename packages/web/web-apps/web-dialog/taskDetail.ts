/*
 * Opens a task either on a route of the main window, when its application is in the navigation, or
 * at an address carrying the user's tokens in the internal browser.
 */
import type { Router } from 'vue-router'
import { pageActions } from '#common/pageActions'
import { isServiceNotInNav } from '#common/servicesInNav'
import { vuexBridge } from '#common/vuexBridge'
import { withQuery } from '#http/address'
import { KWIMCache } from '#im/cache'
import { getTaskListUrl } from '#web/shared/taskListUrl'

const taskApplication = 'XTRENWU00000000000'

/** Shows a task: in the navigation's own page, whose answer is true, or in the browser. */
export async function openTaskDetail(messageTaskId: string, router: Router): Promise<boolean> {
  const url = await getTaskListUrl()
  // Without an address nothing opens, and false leaves the asking dialog where it is.
  if (!url) return false
  if (!isServiceNotInNav(taskApplication)) {
    await router.push({
      path: '/main/custom',
      query: { id: 'task_list', name: '任务清单', url, messageTaskId },
    })
    // The web dialog closes itself on true, since the page now shows beneath it.
    return true
  }
  const user = vuexBridge.getLogonUser() ?? {}
  const signed = withQuery(url, {
    access_token: KWIMCache.getAccessToken(),
    qz_id: user.qz_id,
    language: vuexBridge.getLanguage().alias,
    target: 'pc',
    vlt_access_token: user.vlt_access_token,
    messageTaskId,
  })
  await pageActions.openLink({ url: signed, use: 'internalBrowser' })
  return false
}
