/*
 * Describes what each kind of request asks for and checks what was filled in against it. Small
 * builders make the fields, forms groups them by application code, and formOf picks the form for a
 * code and tenant. valuesIn then turns the submitted values into pairs of name and value or
 * refuses with 400; the journals use it for their answers too.
 */
import { meetingRooms, roomsOf } from '../../company/rooms'
import { inYuan } from '../../company/sheets/read'
import { type Call, isFields } from '../../http/call'
import { Refusal } from '../../http/reply'
import { translatorFor } from '../../pages/language'

export interface Field {
  /**
   * Serves as label, as key of the submitted value and as name in the stored document. It must be
   * unique within a form, and renaming it cuts the link to documents already stored.
   */
  name: string
  kind?: 'date' | 'time' | 'number' | 'money' | 'area' | 'select' | 'file'
  options?: string[]
}

export interface Form {
  /** The kind of to-do that it becomes. */
  category: string
  /**
   * A file has to stand last. valuesIn leaves files out, and submit hands summaryOf these fields
   * beside the bare values, so a file in between would shift the positions.
   */
  fields: Field[]
}

const text = (name: string): Field => ({ name })
const date = (name: string): Field => ({ name, kind: 'date' })
const time = (name: string): Field => ({ name, kind: 'time' })
const money = (name: string): Field => ({ name, kind: 'money' })
const number = (name: string): Field => ({ name, kind: 'number' })
export const area = (name: string): Field => ({ name, kind: 'area' })
export const select = (name: string, ...options: string[]): Field => ({ name, kind: 'select', options })
/** The only kind that may stay empty. */
const file = (name: string): Field => ({ name, kind: 'file' })

const form = (category: string, ...fields: Field[]): Form => ({ category, fields })

const roomForm = (rooms: string[]) =>
  form('approval', select('会议室', ...rooms), date('日期'), time('开始时间'), time('结束时间'), area('事由'))

/** What members ask their manager for, by the application in which they do so. */
export const forms: Record<string, Form> = {
  leave: form(
    'leave',
    select('类型', '年假', '事假', '病假', '调休'),
    date('开始日期'),
    date('结束日期'),
    area('事由'),
  ),
  travel: form('travel', text('目的地'), date('开始日期'), date('结束日期'), money('预算'), area('事由')),
  expenses: form(
    'expense',
    select('类型', '交通费', '住宿费', '招待费', '办公用品'),
    money('金额'),
    date('日期'),
    area('事由'),
    file('附件'),
  ),
  contracts: form('sales', text('合同名称'), text('对方单位'), money('金额'), area('事由'), file('附件')),
  'meeting-rooms': roomForm(meetingRooms),
  visitors: form('approval', text('访客'), text('来访单位'), date('日期'), area('事由')),
  cars: form('approval', text('目的地'), date('日期'), select('时段', '上午', '下午', '全天'), area('事由')),
  seals: form(
    'approval',
    select('印章', '公章', '合同章', '法人章'),
    text('文件名称'),
    area('事由'),
    file('附件'),
  ),
  assets: form(
    'approval',
    select('类型', '笔记本电脑', '显示器', '手机', '其他'),
    number('数量'),
    area('事由'),
  ),
  suppliers: form('approval', text('物品'), number('数量'), money('预算'), area('事由')),
  health: form(
    'approval',
    select('体检机构', '市中心医院', '康宁体检中心'),
    date('日期'),
    select('时段', '上午', '下午'),
  ),
}

export function formOf(code: string, tenant: string): Form | undefined {
  // The entry in forms has one fixed list of rooms. Building the form anew makes valuesIn refuse a
  // room that is not the tenant's.
  if (code === 'meeting-rooms') return roomForm(roomsOf(tenant))
  return Object.hasOwn(forms, code) ? forms[code] : undefined
}

/**
 * Longer text is cut to this many characters, not refused.
 */
const longest = 2000

/** What was filled in, in the order of the fields. All but files must be there. */
export function valuesIn(call: Call, fields: Field[]): [name: string, value: string][] {
  const { values } = call.fields
  // Without usable values the first required field is reported as missing.
  const given = isFields(values) ? values : {}
  const t = translatorFor(call)
  const { 开始日期: first, 结束日期: last } = given
  // Dates written as year-month-day sort correctly as text: '2027-01-03' comes before
  // '2027-01-04'. Equal dates pass, since leave may last one day.
  if (last && String(last) < String(first)) throw new Refusal(400, t('结束日期不能早于开始日期'))
  return fields
    .filter(({ kind }) => kind !== 'file')
    .map(({ name, kind, options }) => {
      const value = String(given[name] ?? '').slice(0, longest)
      const isNumber = kind === 'number' || kind === 'money'
      // The comparison is negated so that NaN fails as well: '12a' is wrong, '-1' is wrong, '0'
      // passes. An empty text would count as 0 and is caught by the next line.
      const isWrong = options ? !options.includes(value) : isNumber && !(Number(value) >= 0)
      if (!value || isWrong) throw new Refusal(400, t('请填写“{name}”', { name: t(name) }))
      // Money is stored as inYuan writes it, for reading and no longer for calculating.
      return [name, kind === 'money' ? inYuan(Number(value)) : value]
    })
}
