import { forbiddenInNames, nameToSend } from '#constant/fileNames'
import { tooLargeText } from '#common/fileSize'
import { lang } from '#common/language'
import type { FileTransferTask, TransferBindInfo } from '#common/transfer'
import { useCommonStore } from '#web/base'

/** Why a file may not go into the library; nothing when it may. Those for a chat pass `vetUploadFiles`. */
export function uploadFault({
  name,
  size,
  extension = '',
  bindInfo: { maxUploadSize, tempZip },
}: FileTransferTask & { bindInfo: TransferBindInfo }): string | undefined {
  if (maxUploadSize && size > maxUploadSize) {
    return tooLargeText(maxUploadSize)
  }
  // what the client has packed or written itself is no kind of the user's choice
  if (!tempZip && !useCommonStore().allowsFile(extension)) {
    return lang('<%=type%> 格式文件存在安全风险，禁止上传或转发', { type: extension })
  }
  if (nameToSend(name) !== name) return `文件名称不允许包含${forbiddenInNames}特殊字符`
}
