import { systemClock } from '#common/clock'
import { lang } from '#common/language'
import { vuexBridge } from '#common/vuexBridge'
import { isError, serviceApi } from '#http'
import { isUnanswered } from '#http/serviceError'
import { Toast } from '#web/base'
import { answered } from '../answered'
import { failureText } from '../failureText'
import type { ApprovalAnswer } from './answer'
import { dataUrlToSignatureFile } from './signatureFile'

const { todoCenter } = serviceApi

/** How far an approval is: to-dos by their ids. */
export interface ApprovalResult {
  is_finish?: boolean
  success?: Record<string, { success?: boolean }>
  fail?: Record<string, { message?: string }>
}

interface Signature {
  signMode?: string
  signUploadId?: string
}

/** Nothing when a drawn one could not be uploaded. */
async function signatureOf(
  primaryIds: string[],
  { imageData, signMode }: ApprovalAnswer,
): Promise<Signature | undefined> {
  if (!imageData) return {}
  if (signMode === 'sign_history') return { signMode: 'HISTORY' }
  const file = dataUrlToSignatureFile(imageData)
  if (!file) return {}
  const reply = await todoCenter.uploadSignByItems({ file, primaryIds })
  const signUploadId = isError(reply) ? undefined : reply.result?.signUploadId
  return signUploadId ? { signMode: 'UPLOAD', signUploadId } : undefined
}

/** Decisions that nobody has answered, by what they are about: the service may have carried them out. */
const unanswered = new Map<string, string>()

/**
 * Hands a decision in, and gives the id under which its outcome can be asked for. Whatever goes wrong is told here;
 * then there is none.
 */
export async function sendApproval(
  primaryIds: string[],
  answer: ApprovalAnswer,
  withoutSignature: Signature = {},
): Promise<string | undefined> {
  const { callBackExecType, suggestion: content, forceNoSignFlag } = answer
  const signature = await signatureOf(primaryIds, answer)
  if (!signature) return void Toast(lang('签名上传失败，请重试'))
  const decision = JSON.stringify([callBackExecType, primaryIds])
  const ownId = unanswered.get(decision) ?? crypto.randomUUID()
  const reply = await todoCenter.approveBatchByItems({
    primaryIds,
    requestId: ownId,
    callBackExecType,
    content,
    forceNoSignFlag,
    ...withoutSignature,
    ...signature,
  })
  if (isError(reply) && isUnanswered(reply)) unanswered.set(decision, ownId)
  else unanswered.delete(decision)
  const requestId = !isError(reply) && reply.flag === 0 ? reply.result?.requestId : undefined
  if (!requestId) Toast(failureText(reply))
  return requestId
}

/** In ms. */
const betweenQuestions = 2000

/**
 * Waits until the service has carried the decision out, also over a broken connection. Nothing when it does not know
 * of it any more, or when the user has signed out.
 */
export async function followApproval(
  requestId: string,
  progress: (result: ApprovalResult) => void = () => {},
): Promise<ApprovalResult | undefined> {
  const memberId = () => vuexBridge.getLogonUser()?.member_id
  const member = memberId()
  const isWanted = () => memberId() === member
  const ask = () => todoCenter.getApproveResult({ requestId })
  for (;;) {
    const reply = await answered<Awaited<ReturnType<typeof ask>>>('查询审批结果', ask, isWanted)
    const result = isError(reply) || reply.flag !== 0 ? undefined : reply.result
    if (!result || result.is_finish) return result
    progress(result)
    await new Promise<void>(resolve => systemClock.after(betweenQuestions, resolve))
  }
}
