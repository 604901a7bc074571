import { meetingRooms } from '../../company/rooms'

export interface Field {
  name: string
  kind?: 'date' | 'number' | 'area' | 'select'
  options?: string[]
}

export interface Form {
  /** The kind of to-do that it becomes. */
  category: string
  fields: Field[]
}

const text = (name: string): Field => ({ name })
const date = (name: string): Field => ({ name, kind: 'date' })
const number = (name: string): Field => ({ name, kind: 'number' })
const area = (name: string): Field => ({ name, kind: 'area' })
const select = (name: string, ...options: string[]): Field => ({ name, kind: 'select', options })

const form = (category: string, ...fields: Field[]): Form => ({ category, fields })

/** What members ask their manager for, by the application in which they do so. */
export const forms: Record<string, Form> = {
  leave: form(
    'leave',
    select('类型', '年假', '事假', '病假', '调休'),
    date('开始日期'),
    date('结束日期'),
    area('事由'),
  ),
  travel: form('travel', text('目的地'), date('开始日期'), date('结束日期'), number('预算'), area('事由')),
  expenses: form(
    'expense',
    select('类型', '交通费', '住宿费', '招待费', '办公用品'),
    number('金额'),
    date('日期'),
    area('事由'),
  ),
  contracts: form('sales', text('合同名称'), text('对方单位'), number('金额'), area('事由')),
  'meeting-rooms': form(
    'approval',
    select('会议室', ...meetingRooms),
    date('日期'),
    select('时段', '上午', '下午', '全天'),
    area('事由'),
  ),
  visitors: form('approval', text('访客'), text('来访单位'), date('日期'), area('事由')),
  cars: form('approval', text('目的地'), date('日期'), select('时段', '上午', '下午', '全天'), area('事由')),
  seals: form('approval', select('印章', '公章', '合同章', '法人章'), text('文件名称'), area('事由')),
  assets: form(
    'approval',
    select('类型', '笔记本电脑', '显示器', '手机', '其他'),
    number('数量'),
    area('事由'),
  ),
  suppliers: form('approval', text('物品'), number('数量'), number('预算'), area('事由')),
  health: form(
    'approval',
    select('体检机构', '市中心医院', '康宁体检中心'),
    date('日期'),
    select('时段', '上午', '下午'),
  ),
}
