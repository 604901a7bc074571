/*
 * Puts a ringing call on the screen: one reactive state goes both to the panel and into the shared
 * list by which later panels find their place, until `closed` takes it out.
 */
import { reactive } from 'vue'
import { launch } from '#web/base'
import { shownCalls } from './callPlaces'
import MeetingCall from './MeetingCall.vue'

export interface CallInfo {
  inviterId: string
  meetingId: string
  meetingCode: string
  joinUrl: string
}

/** 1 rings, 2 was declined, 3 chooses a reply. */
export interface CallState {
  stage: 1 | 2 | 3
  /** A reply of his own, in a dialog. */
  isWriting: boolean
}

export interface ShownCall {
  readonly meetingId: string
  readonly stage: CallState['stage']
  close(): void
}

export function showMeetingCallPanel(callInfo: CallInfo): ShownCall {
  const state = reactive<CallState>({ stage: 1, isWriting: false })
  shownCalls.push(state)
  const closed = () => void shownCalls.splice(shownCalls.indexOf(state), 1)
  const { close } = launch(MeetingCall, { callInfo, state }, { closed })
  return {
    meetingId: callInfo.meetingId,
    // A getter, so that the caller reads the present stage and not the 1 it began with.
    get stage() {
      return state.stage
    },
    close,
  }
}
