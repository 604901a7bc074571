import { $eventbus } from '#common/eventbus'
import { type Fields, fieldsOf, readFields, textOf } from '#common/json'
import { lang } from '#common/language'
import { reportUsage } from '#common/shell'
import { vuexBridge } from '#common/vuexBridge'
import { KWIMCache } from '#im/cache'
import type { IMTodo } from '#im/cache/todos/todo'
import { Toast, oneAtATime } from '#web/base'
import type { ApprovalAnswer } from '../approval/answer'
import { followApproval, sendApproval } from '../approval/approve'
import { openTodoApproveDialog } from '../approval/openTodoApproveDialog'

const alias = () => vuexBridge.getLanguage().alias ?? 'zh_CN'

async function tellOutcome(id: string, requestId: string, isAgreed: boolean) {
  const result = await followApproval(requestId)
  $eventbus.$emit('todoResult', false)
  if (!result) return Toast(lang('审批结果未知，请稍后查看'))
  if (result.fail?.[id]) return Toast(result.fail[id].message || lang('操作失败，请稍后再试'))
  if (!result.success?.[id]?.success) return
  Toast(lang(isAgreed ? '审批成功' : '已退回'))
  // the service's push says the same, when there is a connection for it
  const todos = KWIMCache.getTodoManager()
  if (todos.get(id)) todos.updateCache({ id, doneStatus: 1 })
}

/** Whether the service has taken the decision; what becomes of it is told later. */
async function sendDecision(id: string, answer: ApprovalAnswer): Promise<boolean> {
  const isAgreed = answer.callBackExecType === 'agree'
  $eventbus.$emit('todoResult', true)
  reportUsage({ dtxt: isAgreed ? 'korvane_todo_agree' : 'korvane_todo_reject' })
  const requestId = await sendApproval([id], answer)
  if (requestId) void tellOutcome(id, requestId, isAgreed)
  else $eventbus.$emit('todoResult', false)
  return requestId !== undefined
}

const [send] = oneAtATime(sendDecision, id => id)

const suggestionOf = ({ userDefault, sysDefault }: Fields) =>
  textOf(userDefault) || textOf(readFields(sysDefault)[alias()])

/**
 * Approves a to-do or returns it, after a comment and a signature where the application asks for them. It leaves the list
 * for 已办 once the service says that it is done; nothing brings it back.
 */
export function decide({ id, buttonConfig, tenant_id }: IMTodo, callBackExecType: string): void {
  const config = readFields(buttonConfig)
  const own = fieldsOf(config[callBackExecType === 'agree' ? 'agree' : 'reject'])
  const cloundSign = fieldsOf(config.common)
  const hasSign = Boolean(cloundSign.usecloudsignature)
  const approveConfirm = async (answer: ApprovalAnswer) => (await send(id, answer)) ?? false
  if (!own.msgRequired && !hasSign) {
    const plain = { suggestion: '', imageData: '', signMode: 'sign_name', forceNoSignFlag: false } as const
    return void approveConfirm({ ...plain, callBackExecType })
  }
  openTodoApproveDialog({
    info: {
      suggestion: suggestionOf(own),
      callBackExecType,
      primaryId: id,
      tenantId: tenant_id || vuexBridge.getTenantId(),
    },
    cloundSign,
    hasSign,
    commentRequire: Boolean(own.msgRequired),
    isMultiApprove: false,
    approveConfirm,
  })
}
