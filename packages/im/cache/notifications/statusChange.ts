import { readFields } from '#common/json'
import { logger } from '#common/logger'
import { isInTimeRange } from '#common/timeRange'
import type { StoredNotification } from '#im/database'
import { KWIMCache } from '../cache'
import { currentSession } from '../session'
import type { MessageUpdate } from '../types'

export interface StatusChange {
  notifyId: string[]
  /** Only these categories: ids joined by commas, in quotes or not. */
  cateId?: string | string[]
  timeMode?: 'ctime' | 'utime'
  timeFilter?: { startTime?: number; endTime?: number }
  room?: string
  status?: string
}

type Row = Partial<Omit<StoredNotification, 'i18nData' | 'zeqData'>> & {
  id: string
  i18nData?: unknown
  zeqData?: unknown
}

/** What a stored notification looks like as a message. */
export function messageOf(row: Row, status?: string): MessageUpdate {
  const { id, title, content, ctime, room, zeqData, templateId, tenantId, webUrl } = row
  return {
    id,
    notifyId: id,
    // the conversation list knows of it already
    updateFlag: 1,
    type: 'pubaccount',
    from: { room: room ?? '', roster: '' },
    to: KWIMCache.chat.getUserID(),
    dateline: ctime ?? 0,
    utime: row.utime,
    catid: row.catid ?? undefined,
    appId: row.appId ?? undefined,
    serviceCode: row.serviceCode,
    mobileUrl: row.mobileUrl,
    httpUrl: row.httpUrl,
    status: status || (row.status ?? undefined),
    data: {
      content,
      contentType: 2,
      extend: {
        notifyId: id,
        i18nData: readFields(row.i18nData),
        zeqdata: zeqData || JSON.stringify({ title, content }),
        templateId: templateId || '',
        tenantId,
        webUrl,
      },
    },
  }
}

async function readRows(ids: string[]): Promise<Row[]> {
  try {
    return (await KWIMCache.database.notify.getNotifyById({ ids })) ?? []
  } catch (err) {
    logger.warn({ message: '读取本地通知失败', extra: { err } })
    return []
  }
}

/** Puts notifications whose status has changed into the list on the screen, as far as they fit its filters. */
export async function setStatusChange(change: StatusChange): Promise<void> {
  const { notifyId, cateId = '', timeMode, timeFilter = {}, room = 'notify_app', status = '' } = change
  const isCurrent = currentSession()
  const rows = await readRows(notifyId)
  if (!isCurrent()) return
  const isByRead = timeMode === 'utime' && status.toLowerCase() === 'read'
  const timeOf = isByRead
    ? ({ utime }: { utime?: number }) => utime ?? 0
    : ({ dateline }: { dateline?: number }) => dateline ?? 0
  const categories = String(cateId).replaceAll("'", '').split(',').filter(Boolean)

  for (const row of rows) {
    const message = messageOf(row, status)
    const isListed = !categories.length || categories.includes(row.catid ?? '')
    if (isListed && isInTimeRange(timeOf(message), timeFilter))
      KWIMCache.getMessageManager().updateCache(message)
  }
  if (rows.length) {
    KWIMCache.getNotifyManager()
      .getMessageList(room, status.toLowerCase())
      .sort((one, other) => timeOf(other) - timeOf(one))
  }
}
