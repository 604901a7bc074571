/*
 * Carries a user's yes or no on a join or enlargement request to the service and then into the
 * to-do cache. The kind of the to-do picks an entry of one table, which holds both the call to
 * make and the states that follow from it. The cache changes only after the service reports
 * success; a failure shows a toast and leaves the state alone. Calls are keyed by the to-do's id.
 */
import { type Fields, textOf } from '#common/json'
import { lang } from '#common/language'
import { vuexBridge } from '#common/vuexBridge'
import { type ServiceError, serviceApi } from '#http'
import {
  acceptGroupApply,
  acceptSpaceApply,
  answerGroupUpgradeApply,
  refuseGroupApply,
  refuseSpaceApply,
} from '#http/callbacks/joinRequests'
import { KWIMCache } from '#im/cache'
import type { IMTodo } from '#im/cache/todos/todo'
import { Toast, oneAtATime } from '#web/base'
import { escapePattern } from '#common/text'
import { type RequestKind, requestKindOf } from './requestState'

interface Answer {
  /** The states of the to-do after accepting and refusing. */
  states: [accepted: number, refused: number]
  send: (data: Fields, accept: boolean, callbacks: Callbacks) => unknown
}

interface Callbacks {
  token?: string
  sign?: string
  success: () => void
  error: (failure?: ServiceError) => void
}

const answers: Record<RequestKind, Answer> = {
  joinGroup: {
    states: [1, -1],
    send: ({ groupId, qzId, memberId }, accept, callbacks) =>
      (accept ? acceptGroupApply : refuseGroupApply)({
        gid: textOf(groupId),
        qz_id: textOf(qzId),
        member_id: textOf(memberId),
        ...callbacks,
      }),
  },
  joinSpace: {
    states: [1, 4],
    send: ({ applyId, memberId }, accept, callbacks) =>
      (accept ? acceptSpaceApply : refuseSpaceApply)({
        apply_id: textOf(applyId),
        member_id: textOf(memberId),
        ...callbacks,
      }),
  },
  groupApplyExpand: {
    states: [1, 2],
    send: ({ id, groupId, fromId }, accept, callbacks) =>
      answerGroupUpgradeApply({
        id: textOf(id),
        gid: textOf(groupId),
        fromId: textOf(fromId),
        accept,
        ...callbacks,
      }),
  },
}

/** The key of such a wish ends with what changes from administrator to administrator. */
const sharedStart = (key: string) =>
  new RegExp(`^${escapePattern(key.split('_').slice(0, 4).join('_'))}(_|$)`, 'i')

function answer(todo: IMTodo, accept: boolean): Promise<void> {
  const kind = requestKindOf(todo)
  const { businessKey = '', businessData = {} } = todo
  // A to-do of no known kind ends here, before anything is sent or marked as read.
  if (!kind) return Promise.resolve()
  // Not awaited, so the decision does not wait for the read mark; the mark goes out even if the
  // decision then fails.
  void serviceApi.todoCenter.sendTodoRead({ primaryId: todo.id })
  const { states, send } = answers[kind]
  const { token, sign } = vuexBridge.getLogonUser() ?? {}
  // An enlargement matches by pattern, so one answer settles the copies of other administrators
  // too: "a_b_c_d_e" also meets "a_b_c_d_f", but not "a_b_c_dx_e". The other kinds match their
  // exact key.
  const which = kind === 'groupApplyExpand' ? { businessKeyReg: sharedStart(businessKey) } : { businessKey }
  // Resolves after a failure as well, so the end of the wait does not tell whether the answer was
  // taken.
  return new Promise(done => {
    void send(businessData, accept, {
      token,
      sign,
      success() {
        // Refusing a joinSpace request writes 4 here, accepting it writes 1.
        KWIMCache.getTodoManager().sysPending(which, states[accept ? 0 : 1])
        done()
      },
      error(failure) {
        Toast(failure?.message || failure?.msg || lang('操作失败，请稍后再试'))
        done()
      },
    })
  })
}

/** Accepts or refuses a request to join a group or a space, or to enlarge a group. */
export const [answerRequest] = oneAtATime(answer, ({ id }) => id)
