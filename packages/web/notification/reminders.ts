import { ScheduleNoticeType, WidgetId } from '#common/constants'
import { $eventbus } from '#common/eventbus'
import { fieldsOf, numberIn, readFields, recordsOf, textOf } from '#common/json'
import { logger } from '#common/logger'
import { pageActions } from '#common/pageActions'
import { bridge } from '#common/shell'
import { flattenStrongDialogZones, strongDialogTargets } from '#common/strongDialog'
import { saveUserSettings } from '#common/storedSettings'
import type { PageCallbacks } from '#im/cache'
import type { Push } from '#im/client'
import { attempt } from '#common/attempt'

type Attributes = Push['attributes']

const { INVITE, ALERT, EDIT, DELETE, CLOSE_DIALOG } = ScheduleNoticeType
const changesOfDay: string[] = [INVITE, ALERT, EDIT, DELETE]

const refreshDayWidget = () => bridge()?.send('widget.refresh', WidgetId.SCHEDULE_DAY)

const show = ({ dialogs, version }: Attributes) =>
  pageActions.showStrongDialogs({
    dialogVersion: numberIn(version) ?? 1,
    dialogs: flattenStrongDialogZones(dialogs),
  })

const close = ({ dialogs }: Attributes) => pageActions.closeStrongDialogs(strongDialogTargets(dialogs))

/** The user has changed a setting of the calendar. */
async function changeSetting({ stateChangeKey, stateValue, dialogs }: Attributes) {
  const isOn = Boolean(stateValue)
  if (stateChangeKey === 'popWin') {
    saveUserSettings({ isScheduleDialog: isOn })
    const business =
      textOf(recordsOf(dialogs)[0]?.businessType) || flattenStrongDialogZones(dialogs)[0]?.businessType
    if (!isOn && business) await pageActions.closeSpecifiedType(business)
  }
  if (stateChangeKey === 'showRefuse') {
    saveUserSettings({ displayRefusedSchedule: isOn })
    $eventbus.$emit('refreshCalendar')
    refreshDayWidget()
  }
}

async function remind(attributes: Attributes) {
  if (await pageActions.getSchedulePopSetting()) await show(attributes)
}

/** Schedules, and what else the user must not miss. */
export const reminderEvents = {
  async onScheduleStateChange(attributes) {
    const noticeType = textOf(attributes.noticeType)
    if (noticeType === 'ZEQ_SCHEDULE_REFRESH_NOTICE') return refreshDayWidget()
    if (noticeType === 'schedule') {
      $eventbus.$emit('onScheduleStateChange', attributes)
      return changeSetting(attributes)
    }
    if (noticeType === CLOSE_DIALOG) return close(attributes)
    const hasCards = recordsOf(attributes.dialogs).length > 0
    if (hasCards) await attempt('展示日程提醒', () => remind(attributes))
    if (hasCards || changesOfDay.includes(noticeType)) refreshDayWidget()
  },

  async onStrongReminderStateChange(attributes) {
    const { noticeType } = attributes
    if (noticeType === 'show_pop_card') return show(attributes)
    if (noticeType === 'cancel_pop_card') return close(attributes)
    logger.info({ message: '未知的强提醒状态变更类型', extra: { noticeType } })
  },

  /** Somebody shares a calendar with the user, or takes part in the user's. */
  onWorkNotify(attributes) {
    const { extend } = readFields(fieldsOf(attributes.message).content)
    const { type_detail: kind } = readFields(readFields(extend).zeqdata)
    if (kind === 'calendar_share' || kind === 'calendar_share_accept') {
      $eventbus.$emit('reloadSchedule', attributes)
    }
  },
} satisfies PageCallbacks
