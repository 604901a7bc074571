import { shallowRef } from 'vue'
import { lang } from '#common/language'
import { pageActions } from '#common/pageActions'
import { isError, serviceApi } from '#http'
import type { GroupFile } from '#http/groupFiles'
import { type FindNewcomer, newcomerFinder } from '#http/newcomers'
import { isUnanswered } from '#http/serviceError'
import { Toast, confirm, oneAtATime } from '#web/base'
import { pickChatFiles } from '../../composer/files/pickChatFiles'
import { uploadChatFiles } from '../../composer/files/uploadChatFiles'
import { type FileChat, onlineRecord } from './fileChat'
import type { FileList } from './useFileList'

export interface NewItem {
  name: string
  /** "folder", "add_file" and "add_folder" have pictures like the kinds of files. */
  fileExt: string
  /** The template that a document is made of. */
  id?: string
}

const newFolder: NewItem = { name: '新建文件夹', fileExt: 'folder' }
const uploads: NewItem[] = [
  { name: '上传文件', fileExt: 'add_file' },
  { name: '上传文件夹', fileExt: 'add_folder' },
]

/** What a group's library takes in: new folders and documents, and files of this computer. */
export function useNewItems(chat: FileChat, list: FileList) {
  const items = shallowRef<NewItem[]>([])
  /** What waits for its name. */
  const naming = shallowRef<NewItem>()
  const folderId = () => list.folder.value?.fid ?? '0'

  /** Asked for again when the menu opens without it. */
  async function load() {
    if (items.value.length) return
    const reply = await serviceApi.file.getGroupTemplateList({ tenantId: chat.tenantId })
    if (isError(reply)) return
    items.value = [newFolder, ...(reply.templateList ?? []), ...uploads]
  }

  const owner = chat.isProject
    ? { dataFrom: 4, fromId: chat.groupId }
    : { dataFrom: 2, groupId: chat.group?.getGid() }

  /** Since a request for this item that nobody has answered: it may be there all the same. */
  let doubtful: { item: NewItem; find: FindNewcomer<GroupFile> } | undefined

  const [create, isBusy] = oneAtATime(async (typed: string) => {
    const item = naming.value
    const name = typed.trim()
    if (!item || !name) return
    const isFolder = item === newFolder
    if (doubtful?.item !== item) doubtful = undefined
    /** A document whose name was taken has got a number. */
    const isMeant = ({ title, dataType }: GroupFile) =>
      (title === name || title.startsWith(`${name}(`)) && (Number(dataType) === 2) === isFolder
    const request = {
      tenantId: chat.tenantId,
      ytenantId: chat.tenantId,
      templateId: item.id,
      bid: list.folder.value?.fid ?? 0,
      projectId: chat.group?.businessId,
      ...owner,
    }
    const make = () =>
      isFolder
        ? serviceApi.file.createFolder({ ...request, name })
        : serviceApi.file.createNewFile({ ...request, fileName: name })
    const made = await doubtful?.find(isMeant)
    const find = doubtful?.find ?? (await newcomerFinder(list.newest, ({ fid }) => fid))
    const reply = made ?? (await make())
    doubtful = isError(reply) && isUnanswered(reply) ? { item, find } : undefined
    if (isError(reply)) return void Toast(reply.response.message)
    Toast({ message: lang('创建成功'), type: 'success' })
    if (naming.value === item) naming.value = undefined
    void list.refresh()
    if (isFolder) return
    const document = { fid: reply.fid, title: name, fileExt: item.fileExt, type: item.fileExt }
    void pageActions.openOnlineEdit(onlineRecord(document, chat)).catch(() => {})
  })

  const place = () => ({
    ...owner,
    ytenantId: chat.tenantId,
    qzId: chat.spaceId,
    dirId: folderId(),
    to: chat.id,
    navigation: lang('来源: 聊天会话'),
  })

  async function isAnyTaken(files: { name: string }[]) {
    const reply = await serviceApi.file.duplicateNameCheck({
      fileList: files,
      bid: folderId(),
      dataFrom: owner.dataFrom,
      groupId: chat.groupId,
      ytenantId: chat.tenantId,
    })
    return !isError(reply) && (reply.checkResult ?? []).some(({ duplicateFlag }) => duplicateFlag)
  }

  /** Files with new names can be sent into the conversation, so that its members hear of them. */
  async function uploadFiles() {
    // the user may open another folder before he has decided
    const request = place()
    const files = await pickChatFiles()
    if (!files.length) return
    const upload = () =>
      pageActions.startLibraryUpload({ ...request, fileList: files.map(({ path = '' }) => ({ path })) })
    if (await isAnyTaken(files)) return upload()
    const { id: to, type, entity, entityType } = chat
    confirm({
      title: lang('上传后提醒'),
      message: lang('是否需要通知群组成员？'),
      btnCancelText: lang('直接上传'),
      btnOkText: lang('上传并提醒'),
      success: () => void uploadChatFiles(files, { to, type, entity, entityType, dirId: request.dirId }),
      // the cancel button is an answer here, closing the question is none
      error: cause => void (cause === 3 && upload().catch(() => {})),
    })
  }

  function choose(item: NewItem) {
    if (item.fileExt === 'add_file') return void uploadFiles().catch(() => {})
    if (item.fileExt === 'add_folder') {
      return void pageActions.startLibraryUpload({ ...place(), type: 'folder' }).catch(() => {})
    }
    naming.value = item
  }

  return { items, naming, isBusy, load, choose, create }
}
