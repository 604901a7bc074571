import { joinAddress } from './address'
import { call } from './call'
import { getDomainByTenantId } from './domains'
import type { CenterReply } from './messageCenterRecords'
import type { Id, TenantScope } from './requestParts'

const signed = true

interface TaskVariable {
  type: string
  name: string
  value: unknown
}

interface BatchApproval {
  primaryIds?: string[]
  /** What comes again under the same id is decided once. */
  requestId?: string
  callBackExecType: string
  content?: string
  /** "UPLOAD" takes the picture `signUploadId`, "HISTORY" the last signature. */
  signMode?: string
  signUploadId?: string
  /** Approves without the signature that is asked for. */
  forceNoSignFlag?: boolean
  dealSecurityResult?: unknown
  taskVariables?: TaskVariable[]
}

const withoutSignature: TaskVariable[] = [{ type: 'boolean', name: 'forceNoSignFlag', value: true }]

/** A tenant's switch; a reply of nothing but a `code` comes through as it is. */
const tenantOption =
  (name: string) =>
  ({ tenantId }: TenantScope) =>
    call.get<{ value?: boolean | string; code?: number }>(
      joinAddress(
        getDomainByTenantId(tenantId) ?? '',
        '/ombra-apcom-auth/t9c-config/rest/option/getOptionByName',
      ),
      { name },
      { tenantId },
    )

/** Approving and returning to-dos, one or many at once. */
export const todoApproval = {
  approveBatchByItems: ({
    primaryIds = [],
    signMode,
    signUploadId,
    forceNoSignFlag,
    taskVariables,
    ...rest
  }: BatchApproval) =>
    call.post<CenterReply<{ requestId?: string }>>(
      '/ombra-apcom-messagecenter/rest/client/patch/batch/async/approve',
      {
        ...rest,
        primaryIds,
        signMode,
        signUploadId: signMode === 'UPLOAD' ? signUploadId : undefined,
        taskVariables: forceNoSignFlag ? withoutSignature : taskVariables,
      },
    ),

  /** How far a batch is: to-dos by their ids. */
  getApproveResult: ({ requestId }: { requestId: string }) =>
    call.get<
      CenterReply<{
        is_finish?: boolean
        success?: Record<string, { success?: boolean }>
        fail?: Record<string, { message?: string }>
      }>
    >('/ombra-apcom-messagecenter/rest/client/patch/batch/async/result', { requestId }, { signed }),

  uploadSignByItems({ file, primaryIds }: { file: Blob; primaryIds: string[] }) {
    const form = new FormData()
    form.append('file', file)
    for (const id of primaryIds) form.append('primaryIds', id)
    return call.post<CenterReply<{ signUploadId?: string }>>(
      '/ombra-apcom-messagecenter/message-center-web/client/file/uploadByItems',
      form,
    )
  },

  getSignHistoryByItem: ({ primaryId = '' }: { primaryId?: string }) =>
    call.get<CenterReply<{ vltSign?: { signUrl?: string }; workflowSign?: { signUrl?: string } }>>(
      '/ombra-apcom-messagecenter/rest/client/patch/tenant/signature',
      { primaryId },
      { signed },
    ),

  getDocCheckResult: ({ id = '' }: { id?: Id }) =>
    call.get<CenterReply<{ id: string; name?: string; resultDesc?: string; hasWarning?: number }[]>>(
      `/ombra-apcom-messagecenter/rest/docCheckResult/${encodeURIComponent(id)}`,
    ),

  /** Which buttons the tenant shows at its to-dos. */
  btnSetting: () =>
    call.get<
      CenterReply<{
        showAgree?: boolean
        showReject?: boolean
        showIgnore?: boolean
        approveAutoNextEffective?: boolean
      }>
    >('/ombra-apcom-messagecenter/rest/client/setting/mobile/tenant/query'),

  getApproveAuth: tenantOption('enableBatchAudit'),
  getRejectAuth: tenantOption('enableBatchReject'),
}
