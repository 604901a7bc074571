import type { ForwardTarget } from '#common/actions/forwarding'
import { debounceCall } from '#common/calls'
import { pageActions } from '#common/pageActions'
import { tellReached, tellRefusal } from './forwardToast'

/** The answers of several conversations come one soon after the other. */
const pause = 300

/**
 * Sends something to each conversation, with what the user wrote beside his choice, and tells him who got it. `send` says
 * whether one got it, or rejects with the reason. Answers with those that did.
 */
export async function sendToEach(
  targets: readonly ForwardTarget[],
  send: (target: ForwardTarget) => Promise<boolean>,
): Promise<ForwardTarget[]> {
  const reached: ForwardTarget[] = []
  const tellUser = debounceCall(() => void tellReached(reached), pause)
  const sendTo = async (target: ForwardTarget) => {
    if (!(await send(target).catch(tellRefusal))) return
    reached.push(target)
    pageActions.sendForwardNote(target).catch(() => {})
    tellUser()
  }
  await Promise.all(targets.map(sendTo))
  return reached
}
