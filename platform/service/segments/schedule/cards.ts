import { languageFor, translator } from '../../pages/language'
import { textsFor } from '../../pages/texts/index'
import type { Backend } from '../../backend'
import type { Appointment } from '../../work/appointments'

const text = (defaultText: string) => ({ defaultText })

export function timeText({ startTime, endTime, allDay }: Appointment, language: string) {
  const format = (options: Intl.DateTimeFormatOptions) => (seconds: number) =>
    new Intl.DateTimeFormat(textsFor(language).tag, options).format(seconds * 1000)
  const day = format({ month: 'long', day: 'numeric', weekday: 'short' })
  const time = format({ hour: '2-digit', minute: '2-digit', hourCycle: 'h23' })
  return allDay
    ? `${day(startTime)} ${translator(language)('全天')}`
    : `${day(startTime)} ${time(startTime)}-${time(endTime)}`
}

export interface Card {
  noticeType: string
  dialogId: string
  /** What it is about, in simplified characters, as are the names of its buttons. */
  title: string
  lines: string[]
  /** What the client does, by the name of the button. Nothing: it closes the card. */
  buttons: [name: string, operationType?: string][]
  data?: object
  /** The notice that says the same: whoever presses a button has read it. */
  notice?: string
}

/** Puts a card about an appointment before a member. */
export function showCard({ messenger, records }: Backend, member: number, found: Appointment, card: Card) {
  const t = translator(languageFor(records, member))
  const { id: sid, startTime, endTime } = found
  const times = { startTime: startTime * 1000, endTime: endTime * 1000 }
  const data = { sid, ...times, scheduleIds: [sid], ...card.data }
  const url = '/sorrel-ec-schedule/api/v2/schedule/status/work/notify/read'
  const read = card.notice ? [{ type: 'requestAPI', data: { url, body: { businessIds: card.notice } } }] : []
  const dialog = {
    dialogId: card.dialogId,
    titleZone: { text: text(t(card.title)) },
    contentZones: [
      { title: { text: text(found.title) }, body: card.lines.map(line => ({ text: text(line) })) },
    ],
    bottomZone: {
      buttons: card.buttons.map(([name, operationType]) => ({
        text: text(t(name)),
        actions: [...(operationType ? [{ type: 'custom', data: { operationType, ...data } }] : []), ...read],
      })),
    },
  }
  const attributes = { noticeType: card.noticeType, dialogs: [dialog] }
  messenger.push([String(member)], { category: 'KorvaneNotice', from: 'schedule', attributes })
}

/** Takes the cards away that lie before a member. */
export function withdrawCards({ messenger }: Backend, member: number, sid: string, dialogIds = [sid]) {
  const dialogs = dialogIds.map(dialogId => ({ dialogId }))
  const attributes = { noticeType: 'ZEQ_SCHEDULE_INVITE_NOTICE_DONE', sid, dialogs }
  messenger.push([String(member)], { category: 'KorvaneNotice', from: 'schedule', attributes })
}
