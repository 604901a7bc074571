import type { ForwardTarget } from '#common/actions/forwarding'
import { type Fields, fieldsOf, recordsOf, textOf } from '#common/json'
import { lang } from '#common/language'
import { logger } from '#common/logger'
import { pageActions } from '#common/pageActions'
import { getFileExtension } from '#common/text'
import { vuexBridge } from '#common/vuexBridge'
import { isError, serviceApi } from '#http'
import { getFileUserAuth } from '#http/callbacks/cloudFiles'
import { KWIMCache } from '#im/cache'
import type { ChatType } from '#im/client'
import { Toast } from '#web/base'
import { sendToEach } from '#web/shared/forwarding/sendToEach'
import { tellTransfers } from '#web/shared/tellTransfers'
import { type FileChat, onlineRecord } from './fileChat'
import type { FileRow } from './fileRow'

type Checked = '下载' | '转发' | '转存'

/** What the user can do with the files of a conversation. */
export function useFileActions(chat: FileChat) {
  const scope = { qz_id: chat.spaceId, entityType: chat.hasLibrary ? 1 : 2, ytenantId: chat.tenantId }
  const recordOf = ({ record, fid }: FileRow): Fields => ({ ...record, fid })

  /** Those of the files that may go on; none after a refusal, of which the user has been told. */
  async function allowed(files: Fields | Fields[], action: Checked): Promise<Fields[]> {
    try {
      const verdict = await pageActions.validateFilesForAction({ toValidateData: files, action, ...scope })
      return recordsOf(fieldsOf(verdict).validateData)
    } catch {
      return []
    }
  }

  const downloadFile = (file: Fields, isSaveAs = false) =>
    void pageActions.downloadIMFile({ fileInfo: file, isSaveAs, ...scope }).catch(() => {})

  const downloadFolder = (folder: Fields) =>
    void pageActions
      .startLibraryDownload({ data: [{ ...folder, entityType: scope.entityType, ytenantId: chat.tenantId }] })
      .catch(() => {})

  async function sendTo(file: Fields, name: string, target: ForwardTarget): Promise<boolean> {
    const fid = textOf(file.fid)
    const { fromFidData = {} } = await pageActions.forwardFile({ target, source: chat.entity, fids: [fid] })
    const copy = fromFidData[fid]
    const ownName = copy?.filename || name
    const ending = textOf(file.fileExt) || textOf(file.type)
    return new Promise((resolve, reject) =>
      KWIMCache.getMessageManager().forwardFileMessage(
        {
          name: getFileExtension(ownName) || !ending ? ownName : `${ownName}.${ending}`,
          size: Number(file.longFileSize ?? file.size) || 0,
          fid,
          type: (target.type || 'chat') as ChatType,
          to: target.id || target.member_id || '',
          success: () => resolve(true),
          error: reject,
        },
        {
          ...(copy && {
            newFid: copy.fid,
            newPath: copy.filepath,
            newSize: copy.filesize,
            name: copy.filename,
          }),
          fileEdit: true,
        },
      ),
    )
  }

  /** Each conversation gets a copy of its own. The user is told who got one. */
  async function forward(file: Fields, name: string) {
    await sendToEach(await pageActions.pickForwardTargets(name), target => sendTo(file, name, target))
  }

  async function openRights(row: FileRow) {
    const { entity } = chat
    if (!entity) return
    const dialog = { entity, fid: row.fid, title: row.name }
    if (row.isFolder) return pageActions.openPermissionDialog(dialog)
    const { entityType, qz_id } = scope
    const accessToken = vuexBridge.getLogonUser()?.token
    const rights = await getFileUserAuth({ accessToken, fid: row.fid, entityType, qz_id })
    if (isError(rights)) {
      logger.error({
        message: 'WPS文件发送者权限查询失败',
        extra: { fid: row.fid, entityType, error: rights },
      })
      return Toast(lang('网络环境差，请稍后再试。'))
    }
    const { preview, auth } = rights.fileAcl ?? {}
    if (preview === false) return Toast(lang('您无权限访问此文件。'))
    if (!auth) return Toast(lang('无权限提醒'))
    await pageActions.openPermissionDialog({ ...dialog, entityType })
  }

  /** Runs what a click asks for. Whoever fails has told the user. */
  const onClick =
    <Given extends unknown[]>(work: (...given: Given) => Promise<unknown>) =>
    (...given: Given) =>
      void work(...given).catch((error: unknown) =>
        logger.warn({ message: '文件操作失败', extra: { error } }),
      )

  return {
    preview: onClick(async ({ record, isDeleted }: FileRow) => {
      if (isDeleted) return Toast(lang('文件已删除'))
      await pageActions.previewFile(onlineRecord(record, chat))
    }),
    // whoever may not edit asks for it by the file's name
    edit: onClick(({ record, name, extension }: FileRow) =>
      pageActions.openOnlineEdit({ ...onlineRecord(record, chat), name, type: extension }),
    ),
    download: onClick(async (row: FileRow, isSaveAs?: boolean) => {
      const [file] = await allowed(recordOf(row), '下载')
      if (file) downloadFile(file, isSaveAs)
    }),
    forward: onClick(async (row: FileRow) => {
      const [file] = await allowed(recordOf(row), '转发')
      if (file) await forward(file, row.name)
    }),
    keep: onClick(async (row: FileRow) => {
      const [file] = await allowed(recordOf(row), '转存')
      const groupId = chat.hasLibrary ? chat.id : ''
      if (file) await pageActions.saveToLibrary({ entityType: scope.entityType, file, groupId })
    }),
    share: onClick(({ fid }: FileRow) =>
      pageActions.openLibraryShareLink({ fid, fromId: chat.group?.getGid(), ytenantId: chat.tenantId }),
    ),
    openRights: onClick(openRights),

    /** Each says whether the batch is done: a refusal leaves the ticks as they are. */
    async downloadAll(rows: readonly FileRow[], choosesFolder = false): Promise<boolean> {
      const files = rows.length ? await allowed(rows.map(recordOf), '下载') : []
      if (!files.length) return false
      if (choosesFolder && !(await pageActions.chooseDownloadDirectory({}))) return false
      const isFolder = ({ dataType }: Fields) => Number(dataType) === 2
      for (const file of files) if (isFolder(file)) downloadFolder(file)
      for (const file of files) if (!isFolder(file)) downloadFile(file)
      if (!files.some(isFolder)) tellTransfers()
      return true
    },
    async keepAll(rows: readonly FileRow[]): Promise<boolean> {
      const files = rows.length ? await allowed(rows.map(recordOf), '转存') : []
      if (!files.length) return false
      const { entityType } = scope
      const folder = await pageActions.pickLibraryFolder({ entityType, groupId: chat.id })
      if (!folder) return false
      const reply = await serviceApi.file.transferToLibrary(folder, files)
      if (isError(reply)) Toast(reply.response.message)
      else Toast({ message: lang('转存成功'), type: 'success' })
      return !isError(reply)
    },
  }
}

export type FileActions = ReturnType<typeof useFileActions>
