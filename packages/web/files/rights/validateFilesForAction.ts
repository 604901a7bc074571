import { type Fields, fieldsOf, textOf } from '#common/json'
import { lang } from '#common/language'
import { vuexBridge } from '#common/vuexBridge'
import { isError, serviceApi } from '#http'
import { Toast, cleanCacheConfirm, useCommonStore } from '#web/base'
import { extensionOf } from '../chat/fileFields'
import { type DenyMessages, type FileAction, buildDenyMessages, mayUse, refusalOf } from './refusals'

interface Request {
  /** A file, or a list of them. */
  toValidateData: unknown
  action: FileAction
  showAlert?: boolean
  qz_id?: string
  entityType?: number
}

export interface Verdict {
  /** The files that may go. */
  validateData: Fields[]
  permissionInfo?: DenyMessages | null
}

/** The user has been told, and there is nothing that the caller could go on with. */
const never = () => new Promise<never>(() => {})

/** The first ending that the tenant does not let out. */
const refusedExtension = (files: readonly Fields[]) =>
  files.map(extensionOf).find(extension => !useCommonStore().allowsFile(extension))

function askUser(allowed: Fields[], { fullDenyMsg, partDenyMsg }: DenyMessages): Promise<Verdict> {
  const title = lang('提示')
  return new Promise((resolve, reject) =>
    allowed.length
      ? cleanCacheConfirm({
          title,
          message: partDenyMsg,
          success: () => resolve({ validateData: allowed }),
        })
      : cleanCacheConfirm({ title, message: fullDenyMsg, noCancel: true, success: () => reject({}) }),
  )
}

/**
 * Asks the service whether files may be downloaded, sent on or kept. Resolves with those that may. A refusal rejects;
 * the user has been told, or is to be told by the caller with the texts that come along. Before a download,
 * `isHeldBack` is asked after it.
 */
export async function validateFilesForAction(request: Request): Promise<Verdict> {
  const { toValidateData, action, showAlert = true, qz_id, entityType } = request
  const isList = Array.isArray(toValidateData)
  const files = [toValidateData].flat().map(fieldsOf)
  const known = files.filter(({ fid }) => fid)
  const extension = action === '转发' && refusedExtension(known)
  if (typeof extension === 'string') {
    Toast(lang('<%=type%> 格式文件存在安全风险，禁止上传或转发', { type: extension }))
    throw {}
  }
  if (!known.length) return { validateData: files }

  const { token, sign, qz_id: ownSpace } = vuexBridge.getLogonUser() ?? {}
  const powers = await serviceApi.file.batchGetPowersByFids({
    token,
    sign,
    qz_id: qz_id || ownSpace,
    fids: known.map(({ fid }) => textOf(fid)).join(),
    powers: mayUse,
    entityType,
  })
  if (isError(powers)) {
    Toast(powers.msg)
    return never()
  }
  const refusalFor = ({ fid }: Fields) => (fid ? refusalOf(powers[textOf(fid)] ?? {}, action) : undefined)
  const refusals = new Set(files.flatMap(file => refusalFor(file) ?? []))
  const validateData = files.filter(file => !refusalFor(file))
  const permissionInfo = buildDenyMessages(refusals, isList, action)
  if (!permissionInfo) return { validateData, permissionInfo }
  if (showAlert) return askUser(validateData, permissionInfo)
  throw { validateData, permissionInfo }
}
