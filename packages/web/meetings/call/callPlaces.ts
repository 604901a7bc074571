import { shallowReactive } from 'vue'
import type { CallState } from './showMeetingCallPanel'

/** As high as a call's panel is in each stage, with the gap to the next one. */
const heights = { 1: 72, 2: 56, 3: 196 }

/** The calls that are shown, in the order of coming. */
export const shownCalls = shallowReactive<CallState[]>([])

/** What earlier calls take of the place: somebody may be choosing his reply there. */
export const takenBefore = (state: CallState) =>
  shownCalls
    .slice(0, shownCalls.indexOf(state))
    .reduce((sum, { stage, isWriting }) => sum + (isWriting ? 0 : heights[stage]), 0)
