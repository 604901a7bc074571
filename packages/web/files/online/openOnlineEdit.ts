import type { Router } from 'vue-router'
import { type Fields, numberIn, textOf } from '#common/json'
import { lang } from '#common/language'
import { logger } from '#common/logger'
import { vuexBridge } from '#common/vuexBridge'
import { isError } from '#http'
import { getFileUserAuth, getOnlineEditUrl } from '#http/callbacks/cloudFiles'
import { Toast } from '#web/base'
import { applyForEditPermission } from './applyForEditPermission'
import { addressFor, cloudFileOf, openFilePage } from './space'

function fail(reason: string) {
  logger.warn({ message: '文件编辑失败', extra: { reason } })
  Toast(reason)
}

/** Opens a file in the editor of the document service, or offers to ask its owner for the right to change it. */
export async function openOnlineEdit(file: Fields, router: Router): Promise<void> {
  const { token: accessToken, member_id } = vuexBridge.getLogonUser() ?? {}
  const asked = cloudFileOf(file)
  const extra = { fid: asked.fid, entityType: asked.entityType }

  const rights = await getFileUserAuth({ ...asked, accessToken })
  if (isError(rights)) {
    logger.error({ message: 'WPS文件发送者权限查询失败', extra: { ...extra, error: rights } })
    return void Toast(lang('网络环境差，请稍后再试。'))
  }
  if (rights.fileAcl?.preview === false) return fail(lang('您无权限访问此文件。'))

  const session = await getOnlineEditUrl({
    ...asked,
    accessToken,
    member_id,
    fileUrl: textOf(file.attachId) || textOf(file.path),
    groupId: textOf(file.groupId) || numberIn(file.groupId),
  })
  if (!session || isError(session)) {
    logger.error({ message: 'WPS文件编辑地址获取失败', extra: { ...extra, error: session } })
    return fail(lang('网络环境差，请稍后再试。'))
  }
  if (session.fileAcl?.edit && session.url) {
    return openFilePage(file, await addressFor(file, session.url))
  }
  const { creator, creator_name: applyName = '' } = rights.fileInfo ?? {}
  applyForEditPermission({ ...file, applyName, fileOwnerId: textOf(creator) }, router)
}
