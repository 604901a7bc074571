import type { LocalFile, UploadFile } from '#common/chatUploads'
import { nameToSend } from '#constant/fileNames'
import { tooLargeText } from '#common/fileSize'
import { lang } from '#common/language'
import { getFileExtension } from '#common/text'
import { Toast, useCommonStore } from '#web/base'
import { isFolder, pathOf } from './disk'
import { uploadLimits } from './uploadLimits'

export const isTooLarge = (size: number) => size > (uploadLimits.fileMaxSizeLimit ?? Infinity)

export const sizeLimitText = () => tooLargeText(uploadLimits.fileMaxSizeLimit)

function isRefused(suffix: string) {
  const allowed = useCommonStore().whiteFiles
  return allowed.length ? !allowed.includes(suffix) : uploadLimits.fileBlackList.includes(suffix)
}

type Fault = 'noSuffix' | 'black' | 'overflowSize' | 'noContent'

function faultOf({ name, size }: UploadFile): Fault | undefined {
  const suffix = getFileExtension(name)
  if (!suffix) return 'noSuffix'
  if (isRefused(suffix)) return 'black'
  if (isTooLarge(size)) return 'overflowSize'
  return size === 0 ? 'noContent' : undefined
}

/** One text for all that was left out: of several reasons, the one that weighs most. */
function textFor(faults: ReadonlySet<Fault>, refused: readonly string[]): string {
  const type = refused.join()
  if (faults.has('noSuffix')) {
    return refused.length
      ? lang('<%=type%> 格式及无后缀名文件存在安全风险，禁止上传或转发', { type })
      : lang('无后缀名文件存在安全风险，禁止上传或转发')
  }
  if (refused.length) return lang('<%=type%> 格式文件存在安全风险，禁止上传或转发', { type })
  if (faults.has('overflowSize')) return sizeLimitText()
  return faults.has('noContent') ? lang('文件大小为0KB,无法上传') : ''
}

/** Under a name that other systems take. */
function renamed<One extends UploadFile>(file: One): One {
  const name = nameToSend(file.name)
  if (name === file.name) return file
  if (!(file instanceof File)) return { ...file, name }
  const { type, lastModified, width, height } = file as LocalFile
  const copy = new File([file], name, { type, lastModified })
  return Object.assign(copy, { path: pathOf(file), width, height }) as File as One
}

/** The files that may be sent; the user is told why others may not. Folders are packed first, and measured then. */
export function vetUploadFiles<One extends UploadFile>(files: readonly One[]): One[] {
  const faults = new Set<Fault>()
  const refused = new Set<string>()
  const kept = files.filter(file => {
    const path = pathOf(file)
    // what the client made itself, or another program put on the clipboard
    if (!path || isFolder(path)) return true
    const fault = faultOf(file)
    if (fault) faults.add(fault)
    if (fault === 'black') refused.add(getFileExtension(file.name))
    return !fault
  })
  Toast(textFor(faults, [...refused]))
  return kept.map(renamed)
}
