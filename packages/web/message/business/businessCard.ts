import { envFlags } from '#common/appConfig'
import { type Fields, fieldsOf, readFields, recordsOf, textOf } from '#common/json'
import { lang } from '#common/language'
import { decodeEntities } from '#common/text'
import { vuexBridge } from '#common/vuexBridge'
import type { IMMessage } from '#im/cache/messages/message'
import { extendType } from '#im/client'
import { isOfMember, senderOf } from '#web/shared/senders'

const tables = ['chatGroupAppMessage', 'businessTemplateMessage']
const meetings = ['liveMessage', 'tencentMeeting']
const others = [
  'shareMessage',
  'urlMessage',
  'schemeMessage',
  'lightAppMessage',
  'businessMessage',
  'sceneCardMessage',
  'cloudApprovalMessage',
  'huaweiMeeting',
]
/** Whoever may see these may also only delete them. */
const deletable = [...tables, 'cloudApprovalMessage', 'huaweiMeeting']

const schedule = '25'
const circles = ['#E87672', '#FFBB37', '#00CDB5', '#47BAEE', '#7E70CA']

export interface TableRow {
  colour: string
  label: string
  value: string
}

export interface BusinessCard {
  kind: string
  shape: 'upgrade' | 'table' | 'general'
  title: string
  content: string
  isMeeting: boolean
  isSchedule: boolean
  /** Several groups of rows, each with a colour of its own. */
  rows: TableRow[]
  /** The labels are worth reading: the sender knew the reader's language. */
  hasLabels: boolean
  /** What a click on the card opens, and what its lowest line does. */
  address: string
  detail: 'address' | 'meeting' | 'huawei' | undefined
  hasDeleteOnly: boolean
  icon: string
  mainImage: string
  mark: string
  source: string
  /** Everything as it came, with the variant of its language laid over it. */
  fields: Fields
  custom: Fields
}

/** A card may say the same in several languages; the first that is there counts. */
function withVariant(extend: Fields, custom: Fields): { fields: Fields; groups: Fields[] } {
  const given = recordsOf(custom.showTextArray)
  const variant = [custom.zh, custom.en, custom.tw].find(Boolean)
  if (!variant) return { fields: extend, groups: given }
  const { title, url, content, subContent } = readFields(variant)
  const fields = {
    ...extend,
    title: textOf(readFields(title).content) || extend.title,
    url: extend.url || url,
  }
  if (custom.showTextArray) return { fields, groups: given }
  const lines = readFields(content).textArray ?? subContent
  return { fields, groups: [{ ...recordsOf(lines).map(({ text }) => text) }] }
}

const rowsOf = (groups: readonly Fields[]): TableRow[] =>
  groups.flatMap((group, index) =>
    Object.entries(group).map(([label, value]) => ({
      colour: circles[index % circles.length]!,
      label,
      value: textOf(value),
    })),
  )

function shapeOf(kind: string, url: string): BusinessCard['shape'] {
  const isForeign = url.includes('://') && !/^https?:\//.test(url)
  if (isForeign) return 'upgrade'
  if (tables.includes(kind)) return 'table'
  return [...meetings, ...others].includes(kind) ? 'general' : 'upgrade'
}

/** What an application, the service or another client put beside a text, ready to be drawn. The message stays as it is. */
export function readBusinessCard(message: IMMessage): BusinessCard {
  const { data, i18n } = message
  const kind = extendType(data.extend)
  const extend = fieldsOf(data.extend)
  const custom = readFields(extend.customData)
  const { fields, groups } = withVariant(extend, custom)
  const [url, webUrl] = [textOf(fields.url), textOf(fields.webUrl)]
  const language = vuexBridge.getLanguage().alias ?? ''
  const texts = i18n?.data?.[language]
  const labelled = i18n?.kv?.[language]
  const shape = shapeOf(kind, url)
  const isMeeting = meetings.includes(kind)
  const isSchedule = textOf(fields.from_type) === schedule
  // not enumerable, and anybody may stand there: of what a member sends only he himself is known
  const creator = extend.author && isOfMember(message) ? senderOf(message) : extend.author
  const author = isSchedule && textOf(fieldsOf(creator).name)
  const ofTable = url || webUrl
  const opens = shape === 'table' ? ofTable : webUrl || url
  const joins = isMeeting ? 'meeting' : kind === 'huaweiMeeting' && envFlags.windows ? 'huawei' : undefined
  return {
    kind,
    shape,
    title: isMeeting
      ? `${senderOf(message)?.name ?? ''}${lang('邀请您参加视频会议')}`
      : lang(texts?.title || textOf(fields.title)),
    content: author
      ? `${lang('创建人')}${lang('：').trim()} ${author}`
      : String(decodeEntities(lang(texts?.content || textOf(fields.content)))),
    isMeeting,
    isSchedule,
    rows: rowsOf(labelled ?? groups),
    hasLabels: Boolean(labelled),
    address: opens || (shape === 'table' ? textOf(fields.web_url) : ''),
    detail: opens ? 'address' : shape === 'general' ? joins : undefined,
    hasDeleteOnly: deletable.includes(kind),
    icon: textOf(fields.icon),
    mainImage: textOf(fields.mainImageUrl),
    mark: textOf(fields.markImg),
    source: lang(textOf(fields.from_name)),
    fields,
    custom,
  }
}
