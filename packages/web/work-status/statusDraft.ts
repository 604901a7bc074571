import { formatTimestamp } from '#common/dateText'
import type { OwnnessInfo, SavedStatus } from '#http/workStatus'

const minute = 'yyyy-MM-dd HH:mm'
const timeOf = (text: string) => new Date(text.replace(' ', 'T')).getTime()

/** What the editor holds of a status; the time is a text, to the minute. */
export interface StatusDraft {
  icon: string
  description: string
  hasEndTime: boolean
  endTime: string
  immersion: boolean
}

export const endTimeOf = (status?: OwnnessInfo) =>
  formatTimestamp(status?.ustateInfo?.endTime || Date.now(), minute)

export const draftOf = (status?: OwnnessInfo): StatusDraft => ({
  icon: status?.icon ?? '',
  description: status?.description ?? '',
  hasEndTime: !!status?.ustateInfo?.endTime,
  endTime: endTimeOf(status),
  immersion: status?.ustateInfo?.immersion ?? false,
})

/** What keeps a draft from being saved, as the user reads it; '' for nothing. */
export function faultOf({ description, hasEndTime, endTime }: StatusDraft) {
  if (!description.trim()) return '请填写状态描述'
  const isLater = timeOf(endTime) >= Date.now()
  return hasEndTime && !isLater ? '截止时间应晚于当前时间' : ''
}

/** The status as it is sent. What the editor does not show goes back as it came. */
export const savedStatus = (
  { icon, description, hasEndTime, endTime, immersion }: StatusDraft,
  status?: OwnnessInfo,
): SavedStatus => ({
  id: status?.id ?? '',
  icon,
  description,
  ustateInfo: {
    id: status?.ustateInfo?.id ?? '',
    endTime: hasEndTime ? timeOf(endTime) : '',
    immersion,
  },
  autoReplies: (status?.autoReplies ?? []).map(({ id, message, isDefault }) => ({
    id: typeof id === 'number' ? '' : id,
    message,
    isDefault,
  })),
})

/** The status may end today, and not before. */
export const isPastDay = (day: Date) => day.getTime() < new Date().setHours(0, 0, 0, 0)
