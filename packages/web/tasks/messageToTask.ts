/*
 * Turns chat messages into task data, stores that at the service and opens the task page with the
 * returned key, stopping with a toast or silently as soon as a step yields nothing to go on with.
 */
import { appConfig } from '#common/appConfig'
import { lang } from '#common/language'
import { pageActions } from '#common/pageActions'
import { vuexBridge } from '#common/vuexBridge'
import { isError, serviceApi, tenantDataCenterUrl } from '#http'
import { withQuery } from '#http/address'
import { KWIMCache } from '#im/cache'
import type { IMMessage } from '#im/cache/messages/message'
import { Toast, waitInSight } from '#web/base'
import { taskDataOf } from './taskData'

interface TaskRequest {
  messages: readonly object[]
  qzId?: string
  isMultiSelect?: boolean
  taskData?: object
}

/** Opens the page that makes a task of messages. */
export async function messageToTask({ messages, qzId = '', isMultiSelect, taskData }: TaskRequest) {
  // Data given by the caller wins, and the messages are then not looked at. Otherwise a single
  // unsuitable message, or an empty list, yields nothing.
  const data = taskData ?? taskDataOf(messages as readonly IMMessage[])
  if (!data) return void Toast(lang('只支持文字或者图片转任务'))
  const token = KWIMCache.getAccessToken() ?? ''
  const storing = serviceApi.task.cacheTaskData({ taskData: data, token })
  // Truthy when the user has given up waiting, so no dialog may follow.
  if (await waitInSight(storing)) return
  const stored = await storing
  if (isError(stored)) return void Toast(stored.response.message)
  const url = withQuery(`${appConfig.dovHost}/sorrel-ec-logger/task/api/msgTransToTask`, {
    key: stored.key,
    token,
    vltAccessToken: vuexBridge.getLogonUser()?.vlt_access_token,
    qzId,
    target: 'pc',
    lang: vuexBridge.getLanguage().alias,
    versionCode: appConfig.version,
  })
  await pageActions.openWebDialog({ url: tenantDataCenterUrl(url), isMultiSelect })
}
