import { type Fields, recordsOf, textOf } from '#common/json'
import { vuexBridge } from '#common/vuexBridge'
import { isError, serviceApi } from '#http'
import { Toast } from '#web/base'
import { chooseLocalPaths } from './chooseLocalPaths'

/** The file as the service knows it now, and the one of the disk that is to take its place. */
export async function chooseNewVersion(message: Fields) {
  const [given] = recordsOf(message.fileList)
  const fid = textOf(given?.fid)
  if (!given || !fid) return
  const { token } = vuexBridge.getLogonUser() ?? {}
  const reply = await serviceApi.file.getFileInfoByFids(fid, token, textOf(given.ytenantId))
  if (isError(reply)) return void Toast(reply.msg)
  const file: Fields = { ...given, ...Object.values(reply)[0] }
  const extension = textOf(file.fileExt)
  const filters = extension ? [{ name: extension, extensions: [extension] }] : undefined
  const [chosen] = await chooseLocalPaths('file', filters)
  return chosen && { file, nativeFileList: [chosen] }
}
