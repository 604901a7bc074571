import type { DownloadLabels, DownloadRecord } from '#common/browserDownloads'

const units = ['KB', 'MB', 'GB', 'TB']

/** 1536 → "2 KB", 1572864 → "1.5 MB". */
export function sizeText(bytes: unknown): string {
  let size = Number(bytes) || 0
  if (size < 1024) return `${size} B`
  let unit = 0
  size /= 1024
  while (size >= 1024 && unit < units.length - 1) {
    size /= 1024
    unit++
  }
  return `${size.toFixed(unit === 0 || size >= 10 ? 0 : 1)} ${units[unit]}`
}

/** The host of an address; one that cannot be read is shown whole. */
export const hostText = (url: string): string => (URL.canParse(url) ? new URL(url).host : url)

/** How a record stands, in what the panel says and offers. */
export function describe(record: DownloadRecord, labels: DownloadLabels) {
  const { state, exists, total, received, url } = record
  const isRunning = state === 'progressing'
  const isComplete = state === 'completed'
  const isGone = isComplete && exists === false
  const hasFailed = state === 'interrupted' || state === 'cancelled'
  const size = total || received ? sizeText(total || received) : ''
  const status = isGone
    ? labels.removed
    : { completed: size, cancelled: labels.cancelled, interrupted: labels.failed, progressing: '' }[state]
  const progress = total ? `${sizeText(received)} / ${sizeText(total)}` : sizeText(received)
  return {
    isRunning,
    isGone,
    isOpenable: isComplete && !isGone,
    /** Nothing to open is left of it. */
    isLost: hasFailed || isGone,
    isComplete,
    detail: isRunning ? progress : status,
    host: isRunning ? '' : hostText(url),
    /** Nothing while the size is unknown. */
    percentage: total ? Math.min(100, Math.round((received / total) * 100)) : undefined,
  }
}
