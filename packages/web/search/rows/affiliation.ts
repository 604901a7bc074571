import { lang } from '#common/language'
import type { CategoryHits } from '../types'

/** Where a contact belongs, or how the user knows him. */
export function getContent({
  orgName,
  qzName,
  deptName,
  type,
  labelName,
  isFriend,
}: CategoryHits['contacts']): string {
  const organisation = orgName || qzName
  if (organisation) return [organisation, deptName].filter(Boolean).join('-')
  if (type === 'digitalAiAssistant') return labelName || lang('数智员工')
  return isFriend ? lang('我的好友') : ''
}
