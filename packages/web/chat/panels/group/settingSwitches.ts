/*
 * Flips three settings of a conversation: stick, mute and group assistant. Each function gets the
 * state before the click as `isOn`, calls the opposite operation of the profile manager, and hands
 * over a check that reads the state again after a failure. Stick and group assistant also have the
 * list show the row on success.
 */
import { $eventbus } from '#common/eventbus'
import { reportUsage } from '#common/shell'
import { KWIMCache } from '#im/cache'
import type { DigestType } from '#im/cache/types'
import { tellUnless } from '#web/shared/reasonOf'

const profiles = () => KWIMCache.getProfileManager()

interface Target {
  to: string
  type: DigestType
}

/** The row may have moved. */
const showRow = (id: string | undefined, type: string | undefined) =>
  $eventbus.$emit('updateDigestList', { id, type, stick: true })

/** The switches follow the conversation, which these calls change. */
export function switchStick(target: Target, isOn: boolean, event: string): void {
  reportUsage({ dtxt: event })
  // With `isOn` false this calls `stick`; the check then holds once `isStick` is true, since true
  // differs from false.
  profiles()[isOn ? 'cancelStick' : 'stick']({
    ...target,
    error: tellUnless(() => profiles().isStick(target.to) !== isOn),
    success: (peer, { to, type }) => showRow(peer?.id ?? to, type),
  })
}

export function switchMute(target: Target, isOn: boolean, event: string): void {
  reportUsage({ dtxt: event })
  profiles()[isOn ? 'cancelMute' : 'mute']({
    ...target,
    error: tellUnless(() => profiles().isMute(target.to) !== isOn),
  })
}

/** The list folds its rows a moment later. */
const untilFolded = 300

export function switchGroupAssistant(target: Target, isOn: boolean): void {
  profiles()[isOn ? 'cancelGroupAssistant' : 'setGroupAssistant']({
    ...target,
    error: tellUnless(() => profiles().isGroupAssistant(target.to) !== isOn),
    success: (peer, { to, type }) => void setTimeout(() => showRow(peer?.id ?? to, type), untilFolded),
  })
}
