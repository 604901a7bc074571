/*
 * Decides to-dos in batches and lets the client ask for the outcome afterwards. The POST carries
 * out each decision at once and stores the result under a request id; the GET looks it up and
 * reports it finished once endsAt has passed.
 */
import { randomUUID } from 'node:crypto'
import { Refusal } from '../../http/reply'
import type { Routes } from '../../http/routes'
import { decide, isDecision } from '../approvals/decide'
import { centre } from './reply'

/** So long the service works on a batch, whatever its size. A single one is done at once. */
const duration = 1500

interface Batch {
  endsAt: number
  success: Record<string, { success: true }>
  fail: Record<string, { message: string }>
}

/**
 * Held in this process's memory, so a request id means nothing after a restart.
 */
const batches = new Map<string, Batch>()

/** Approving and returning, one or many at once: the answer comes later. */
export const approvalRoutes: Routes = {
  'POST /rest/client/patch/batch/async/approve': call => {
    const outcome = call.text('callBackExecType')
    const ids = call.texts('primaryIds')
    if (!isDecision(outcome) || !ids.length) return { flag: 1, message: '请选择要处理的待办' }
    const requestId = call.text('requestId') || randomUUID()
    // its answer was lost
    if (batches.has(requestId)) return centre({ requestId })
    // With one id endsAt is now, so the first query finds it finished; with two or more it is now
    // plus 1500.
    const batch: Batch = {
      endsAt: call.backend.now() + (ids.length > 1 ? duration : 0),
      success: {},
      fail: {},
    }
    // A refusal is noted under its id and the loop goes on, so one batch can hold both successes
    // and failures.
    for (const id of ids) {
      const refusal = decide(call, id, outcome, call.text('content'))
      if (refusal) batch.fail[id] = { message: refusal }
      else batch.success[id] = { success: true }
    }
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
