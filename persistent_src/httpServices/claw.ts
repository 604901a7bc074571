import { call } from './call'
import { type Paging } from './requestParts'

/** Robots that run on a computer of their own. */
export const claw = {
  getClientRobotList: ({ pageNum, pageSize }: Paging) =>
    call.get<{ dataList?: Record<string, unknown>[] }>('/sorrel-ec-link/claw-robot/client/list', {
      pageNum,
      pageSize,
    }),
  /** "disabled", "deleted", "offline" and others. */
  getClawStatus: ({ clawId }: { clawId: string }) =>
    call.get<{ status: string }>('/sorrel-ec-link/claw-robot/client/status', { clawId }),
}
