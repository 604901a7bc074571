/*
 * Turns schedule and reminder pushes into dialogs on the page and into refreshes of the day
 * widget. A schedule card waits for the user's pop-up setting and for the latest closing, whereas
 * onStrongReminderStateChange shows its cards at once. Closing reaches both stages: it strips its
 * targets from the reminders in the shared waiting set and asks the page to close the dialogs.
 */
import { ScheduleNoticeType, WidgetId } from '#common/constants'
import { $eventbus } from '#common/eventbus'
import { fieldsOf, numberIn, readFields, recordsOf, textOf } from '#common/json'
import { logger } from '#common/logger'
import { pageActions } from '#common/pageActions'
import { bridge } from '#common/shell'
import {
  type StrongDialogCard,
  flattenStrongDialogZones,
  isTarget,
  strongDialogTargets,
} from '#common/strongDialog'
import { saveUserSettings } from '#common/storedSettings'
import type { PageCallbacks } from '#im/cache'
import type { Push } from '#im/client'
import { attempt } from '#common/attempt'
import { takeSchedulePopSetting } from './reminderCards/schedulePopSetting'

type Attributes = Push['attributes']

const { INVITE, ALERT, EDIT, DELETE, CLOSE_DIALOG } = ScheduleNoticeType
const changesOfDay: string[] = [INVITE, ALERT, EDIT, DELETE]

const refreshDayWidget = () => bridge()?.send('widget.refresh', WidgetId.SCHEDULE_DAY)

/**
 * A caller that has filtered its cards passes them in; otherwise the push supplies them. Without a
 * readable version the dialogs get version 1.
 */
const show = (
  { dialogs: given, version }: Attributes,
  dialogs: StrongDialogCard[] = flattenStrongDialogZones(given),
) => pageActions.showStrongDialogs({ dialogVersion: numberIn(version) ?? 1, dialogs })

/** Cards that wait for the user's setting. They may be taken away before they are there. */
const waiting = new Set<{ cards: StrongDialogCard[] }>()
/** The first time it takes longer than the way of the next card, which often has the same id. */
let closing: Promise<void> | undefined

function close({ dialogs }: Attributes) {
  const targets = strongDialogTargets(dialogs)
  for (const reminder of waiting) {
    // The new list goes onto the shared object, so remind finds it when its wait ends: if cards A
    // and B wait and A is closed, only B is shown.
    reminder.cards = reminder.cards.filter(card => !targets.some(target => isTarget(card, target)))
  }
  const closed = pageActions.closeStrongDialogs(targets)
  // Only the copy that later reminders wait for swallows a failure; the caller still gets the
  // rejection through closed.
  closing = closed.catch(() => {})
  return closed
}

/** The user has changed a setting of the calendar. */
async function changeSetting({ stateChangeKey, stateValue, dialogs }: Attributes) {
  const isOn = Boolean(stateValue)
  if (stateChangeKey === 'popWin') {
    takeSchedulePopSetting(isOn)
    const business =
      textOf(recordsOf(dialogs)[0]?.businessType) || flattenStrongDialogZones(dialogs)[0]?.businessType
    // Without a business type, from the first record or else the first flattened card, nothing is
    // closed.
    if (!isOn && business) await pageActions.closeSpecifiedType(business)
  }
  if (stateChangeKey === 'showRefuse') {
    saveUserSettings({ displayRefusedSchedule: isOn })
    $eventbus.$emit('refreshCalendar')
    refreshDayWidget()
  }
}

async function remind(attributes: Attributes) {
  const reminder = { cards: flattenStrongDialogZones(attributes.dialogs) }
  // Must happen before the wait, or a closing that arrives meanwhile would miss these cards.
  waiting.add(reminder)
  // Waits for the closing known at this moment; a later one acts through waiting. The entry leaves
  // the set even when the setting can't be had.
  const [isWanted] = await Promise.all([pageActions.getSchedulePopSetting(), closing]).finally(() =>
    waiting.delete(reminder),
  )
  if (isWanted && reminder.cards.length) await show(attributes, reminder.cards)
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
    // Comes after the reminder has been dealt with; a push with cards refreshes the widget
    // whatever its notice type.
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
