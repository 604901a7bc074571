/*
 * Turns a byte count, or a text with a unit, into a short readable size, and puts it into the
 * message about an upload limit.
 */
import { lang } from './language'

const units = ['B', 'KB', 'MB', 'GB', 'TB', 'PB', 'EB', 'ZB', 'YB']

/** Bytes; a text may name a unit: "10mb". */
function bytesOf(size: number | string | null | undefined) {
  if (typeof size !== 'string') return size ?? 0
  const unit = /[kmgtpezy]b$/i.exec(size)?.[0].toUpperCase() ?? 'B'
  return Number.parseInt(size, 10) * 1024 ** units.indexOf(unit)
}

/** 1536 → "1.50KB". */
export function formatFileSize(size: number | string | null | undefined): string {
  const bytes = bytesOf(size)
  if (!(bytes > 0)) return '0B'
  // Half a byte stays in B instead of power -1, and 2048 ** 9 in YB instead of power 9.
  const power = Math.min(Math.max(Math.floor(Math.log2(bytes) / 10), 0), units.length - 1)
  return (bytes / 1024 ** power).toFixed(2) + units[power]
}

export const tooLargeText = (limit?: number): string =>
  lang('请上传小于<%=size%>的文件！', { size: formatFileSize(limit) })
