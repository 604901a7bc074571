/*
 * Opens the pages behind some quick launch entries: the form for a new appointment in a web
 * dialog, and the meeting pages in the internal browser after a signed-on address was built. The
 * address of the form comes from the service and is remembered, with a built-in page for when it
 * gives none.
 */
import { appConfig } from '#common/appConfig'
import { memoizeWithTtl } from '#common/calls'
import { nextWholeHourSeconds } from '#common/dateText'
import { fieldsOf, textOf } from '#common/json'
import { lang } from '#common/language'
import { pageActions } from '#common/pageActions'
import type { Attributes } from '#common/records'
import { isError, serviceApi, tenantDataCenterUrl } from '#http'
import { buildSsoUrl } from '#http/ssoUrl'
import { Toast, waitInSight } from '#web/base'
import { servicePages } from '#web/shared/servicePages'

const twoHours = 7_200_000
const getScheduleUrls = memoizeWithTtl(() => serviceApi.common.getCreateScheduleUrl(), twoHours)

const builtinPage = `${servicePages.schedule}#/pc/txl-add-schedule?`

async function schedulePage(): Promise<string> {
  const urls = await getScheduleUrls()
  const address = isError(urls) ? '' : textOf(fieldsOf(fieldsOf(urls).pcUrl).shortCutCreateUrl)
  return address || appConfig.dovHost + builtinPage
}

/** Opens the page of a new appointment, with what is known of it. It begins at the next whole hour. */
export async function openCreateSchedule(fields: Attributes = {}) {
  // The promise is kept so that the wait and the later read share one request. A truthy result of
  // the wait ends the opening here.
  const page = schedulePage()
  if (await waitInSight(page)) return
  const url = await page
  const startTime = nextWholeHourSeconds()
  // The times come last and so win over any in fields. They are in seconds, which makes the
  // appointment one hour long.
  const data = { ...fields, startTime, endTime: startTime + 3600 }
  await pageActions.openWebDialog({
    url,
    // The data is posted only once the page says it has loaded; before that nobody there would be
    // listening.
    callback({ type }, dialog) {
      if (type === 'onLoad') dialog?.postMessage({ type: 'PCTXLAddSchedule', data })
      if (type === 'createScheduleSuccess') Toast(lang('创建成功'))
    },
  })
}

async function openMeetingPage(path: string) {
  const url = await buildSsoUrl({ url: tenantDataCenterUrl(path), isApplication: true })
  await pageActions.openLink({ url, use: 'internalBrowser' })
}

export const openVideoMeetingPage = () =>
  openMeetingPage('/sorrel-ec-logger/oa-meeting/thirdPart/redirectVideoMeetingPage?subScene=pcQuickAccess')
export const openAudioMeeting = () => openMeetingPage('/sorrel-ec-logger/oa-audio/index/create')
