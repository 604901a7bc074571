import { formatFileSize } from '#common/fileSize'
import { lang } from '#common/language'
import { type FileTransferTask, type TransferBindInfo } from '#common/transfer'
import { useCommonStore } from '#web/base'

const specialCharacters = '\\/:*?"\'<>|'

/** Why a file may not be uploaded; nothing when it may. */
export function uploadFault({
  name,
  size,
  extension = '',
  bindInfo: { maxUploadSize },
}: FileTransferTask & { bindInfo: TransferBindInfo }): string | undefined {
  if (maxUploadSize && size > maxUploadSize) {
    return lang('请上传小于<%=size%>的文件！', { size: formatFileSize(maxUploadSize) })
  }
  const allowed = useCommonStore().whiteFiles
  if (allowed.length && !allowed.includes(extension.toLowerCase())) {
    return lang('<%=type%> 格式文件存在安全风险，禁止上传或转发', { type: extension })
  }
  if ([...specialCharacters].some(character => name.includes(character))) {
    return `文件名称不允许包含${specialCharacters}特殊字符`
  }
}
