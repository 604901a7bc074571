import { formatFileSize } from '#common/fileSize'
import { fieldsOf } from '#common/json'
import { lang } from '#common/language'
import { KWIMCache } from '#im/cache'
import type { IMGroup } from '#im/cache/groups/group'
import type { ChatFileRecord } from './fileRecord'

/** Stands in a message until the service has summed its file up. */
const summing = '正在为您生成摘要总结...'

interface Summary {
  text: string
  /** There is more to read. */
  isDone?: boolean
}

/** What the group's assistant says of a file; nothing where there is none. */
export function summaryOf({ type, size, fileDigest }: ChatFileRecord, group?: IMGroup): Summary | undefined {
  if (!group?.superFlag || !group.isInnerGroup()) return
  const { SUMMARY_SUPPORTED_FILE_TYPE, SUMMARY_FILE_SIZE_LIMIT } = KWIMCache.getConfig()
  if (Number(fieldsOf(group.assistantSkill).documentSummary) !== 1) {
    return { text: lang('暂未开启文档摘要技能') }
  }
  if (!SUMMARY_SUPPORTED_FILE_TYPE.includes(type)) return { text: lang('该类型文件暂不支持生成摘要') }
  if (size > SUMMARY_FILE_SIZE_LIMIT) {
    const limit = formatFileSize(SUMMARY_FILE_SIZE_LIMIT)
    return { text: lang('该文件大于<%=size%>，暂不支持生成摘要', { size: limit }) }
  }
  return fileDigest ? { text: lang(fileDigest), isDone: fileDigest !== summing } : undefined
}
