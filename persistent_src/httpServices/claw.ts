import { call } from './call'
import type { Paging } from './requestParts'

export interface ClientRobot {
  robotUserId?: string
  name?: string
  robotName?: string
  logo?: string
  type?: string
  robotExplain?: string
  [field: string]: unknown
}

/** Robots that run on a computer of their own. */
export const claw = {
  getClientRobotList: ({ pageNum, pageSize }: Paging) =>
    call.get<{ dataList?: ClientRobot[] }>('/sorrel-ec-link/claw-robot/client/list', {
      pageNum,
      pageSize,
    }),
  /** "disabled", "deleted", "offline" and others. */
  getClawStatus: ({ clawId }: { clawId: string }) =>
    call.get<{ status: string }>('/sorrel-ec-link/claw-robot/client/status', { clawId }),
}
