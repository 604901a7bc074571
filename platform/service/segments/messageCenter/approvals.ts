import { randomUUID } from 'node:crypto'
import { Refusal } from '../../http/reply'
import { type Routes } from '../../http/routes'
import { type Decision } from '../../work/workItems'
import { centre } from './reply'

/** So long the service works on a batch, whatever its size. A single one is done at once. */
const duration = 1500

interface Batch {
  endsAt: number
  success: Record<string, { success: true }>
  fail: Record<string, { message: string }>
}

const batches = new Map<string, Batch>()

const isDecision = (text: string): text is Decision => text === 'agree' || text === 'reject'

/** Approving and returning, one or many at once: the answer comes later. */
export const approvalRoutes: Routes = {
  'POST /rest/client/patch/batch/async/approve': call => {
    const outcome = call.text('callBackExecType')
    const ids = call.texts('primaryIds')
    if (!isDecision(outcome) || !ids.length) return { flag: 1, message: '请选择要处理的待办' }
    const { workItems, now } = call.backend
    const batch: Batch = { endsAt: now() + (ids.length > 1 ? duration : 0), success: {}, fail: {} }
    for (const id of ids) {
      const { refusal } = workItems.moreOf(id)
      if (!refusal && workItems.decide(id, String(call.member), outcome))
        batch.success[id] = { success: true }
      else batch.fail[id] = { message: refusal ?? '该待办已处理' }
    }
    const requestId = randomUUID()
    batches.set(requestId, batch)
    return centre({ requestId })
  },
  'GET /rest/client/patch/batch/async/result': call => {
    const batch = batches.get(call.text('requestId'))
    if (!batch) throw new Refusal(404, '请求不存在')
    const { endsAt, success, fail } = batch
    return centre({ is_finish: call.backend.now() >= endsAt, success, fail })
  },
  'POST /message-center-web/client/file/uploadByItems': () => centre({ signUploadId: randomUUID() }),
  'GET /rest/client/patch/tenant/signature': call =>
    centre({ vltSign: { signUrl: `${call.backend.url}/static/icons/signature.svg` } }),
}
