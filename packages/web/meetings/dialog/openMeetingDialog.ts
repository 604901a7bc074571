import type { MeetingConfig } from '#http/meetingCenter'
import { launch } from '#web/base'
import MeetingDialog from './MeetingDialog.vue'

/** What the user confirmed. With his own number a start becomes a join. */
export interface MeetingChoice {
  meetingType: number
  subject: string
  meetingCode: string
  personalMeeting?: PersonalMeeting
  inviteType?: number
}

export interface PersonalMeeting {
  meetingCode: string
  [field: string]: unknown
}

export interface MeetingDialogOptions {
  inviteType: number
  tenantId: string
  meetingCode: string
  supportTypes: number[]
  userConfig?: MeetingConfig['user']
  onCustomConfirm: (choice: MeetingChoice) => void
}

let last: { close(): void } | undefined

/** There is one at a time: before the first is there, a double click has asked for a second. */
export function openMeetingDialog(options: MeetingDialogOptions) {
  last?.close()
  last = launch(MeetingDialog, options, { container: document.querySelector('.KW-container') ?? undefined })
}
