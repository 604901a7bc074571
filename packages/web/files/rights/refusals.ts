/*
 * Decides why a file may not be downloaded, sent on or kept, and words the refusal. `refusalOf`
 * gives one reason per file; the caller gathers these into a set, from which `buildDenyMessages`
 * takes a single reason and fills the action into its texts.
 */
import { lang } from '#common/language'
import type { FilePowers } from '#http/file'

export type FileAction = '下载' | '转发' | '转存'

interface Texts {
  /** Of several files, all are refused; then some. */
  all: string
  some: string
  single: string
}

const guarded = {
  some: '您选择的部分文件开启安全保护，禁止<%=action%>，是否继续<%=action%>其他文件？',
  single: '管理员已对该文档开启安全保护，禁止<%=action%>文件！',
}

/** Why a file may be refused. Of several reasons the user is told the first. */
const refusals = {
  sensitiveFlag: {
    all: '所选文件涉及敏感内容，禁止下载、转发！',
    some: '您选择的部分文件涉及敏感内容，禁止转发和下载，是否继续<%=action%>其他文件？',
    single: '该文件含敏感内容，禁止下载、转发!',
  },
  power: {
    all: '您暂无全部文件<%=action%>权限。',
    some: '您暂无部分文件<%=action%>权限，继续仅可<%=action%>有权限部分文件。',
    single: '您暂无此文件<%=action%>权限。',
  },
  downloadProtectionFlag: { all: '所选文件因开启“下载保护”无法批量下载！', ...guarded },
  copyProtectionFlag: { all: '所选文件均已开启安全保护，禁止<%=action%>！', ...guarded },
} satisfies Record<string, Texts>

export type Refusal = keyof typeof refusals

export const mayUse = 2

/** Nothing when the file may go. */
export function refusalOf(file: FilePowers, action: FileAction): Refusal | undefined {
  const isDownload = action === '下载'
  if (file.sensitiveFlag) return 'sensitiveFlag'
  // Copy protection stops both 转发 and 转存, but leaves a download alone.
  if (file.copyProtectionFlag && !isDownload) return 'copyProtectionFlag'
  if (file.downloadProtectionFlag && isDownload) return 'downloadProtectionFlag'
  // A file without `powers`, such as the `{}` used for an unknown fid, ends as 'power'.
  return file.powers?.includes(mayUse) ? undefined : 'power'
}

export interface DenyMessages {
  fullDenyMsg: string
  partDenyMsg: string
}

export function buildDenyMessages(found: ReadonlySet<Refusal>, isList: boolean, action: FileAction) {
  // The key order of `refusals` decides, not the order of finding: 'power' together with
  // 'copyProtectionFlag' gives the texts of 'power'.
  const first = (Object.keys(refusals) as Refusal[]).find(refusal => found.has(refusal))
  if (!first) return null
  const { all, some, single } = refusals[first]
  const words = { action: lang(action) }
  return { fullDenyMsg: lang(isList ? all : single, words), partDenyMsg: lang(some, words) }
}
