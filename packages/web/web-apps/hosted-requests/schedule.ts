import type { Router } from 'vue-router'
import { ServiceCode } from '#common/constants'
import type { HostedMessage, MemberPickerSettings } from '#common/hostedPages'
import { type Fields, fieldsOf, textOf } from '#common/json'
import { pageActions } from '#common/pageActions'
import { isServiceNotInNav } from '#common/servicesInNav'
import { vuexBridge } from '#common/vuexBridge'
import { call, isError } from '#http'
import { getSchedulePageUrl } from '#web/shared/offline-apps/resolveOfflineApp'
import { openLink } from '../openLink'

export const openScheduleEditor = ({ data }: { data: Fields }) =>
  new Promise<HostedMessage>((done, fail) => {
    pageActions
      .openWebDialog({
        resourceType: 'scheduleEditor',
        url: textOf(data.url),
        meta: fieldsOf(data.meta) as MemberPickerSettings,
        width: '840px',
        height: '640px',
        callback: done,
      })
      .catch(fail)
  })

/** The schedule, or one appointment: in the navigation's page, else in the browser. */
export async function openSchedulePage({ type, id, date }: Fields, router: Router) {
  if (!isServiceNotInNav(ServiceCode.SCHEDULE)) {
    const scheduleParam = JSON.stringify({ type, id, date })
    return void (await router.push({
      path: '/main/schedule',
      query: { url: '/main/schedule', scheduleParam },
    }))
  }
  const url = getSchedulePageUrl(type === 'detail' ? { type: 'showScheduleDetail', id, date } : {})
  await openLink({ url, use: 'internalBrowser' })
}

/** Asks before an appointment that overlaps with others. A service that does not answer holds nobody up. */
export async function checkScheduleConflict({
  schedule,
  callback,
}: {
  schedule: Fields
  callback: (answer: { type: string }) => void
}) {
  const { sid, scheduleIds, startTime, endTime } = schedule
  const user = textOf(vuexBridge.getLogonUser()?.vlt_user_id)
  const reply = await call.post<Fields>('/sorrel-ec-schedule/api/v2/view/conflict/schedule/list', {
    vltUserIds: [user],
    scheduleId: (Array.isArray(scheduleIds) && scheduleIds[0]) || sid,
    startTimestamp: startTime,
    endTimestamp: endTime,
    excludedScheduleIds: [sid],
  })
  const conflictList = isError(reply) ? undefined : fieldsOf(fieldsOf(reply).userConflictSchedules)[user]
  if (!Array.isArray(conflictList) || !conflictList.length) return callback({ type: 'confirm' })
  await pageActions.openScheduleConflictDialog({ conflictList, callback })
}
