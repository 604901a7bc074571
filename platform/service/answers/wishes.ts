import { termsOf } from './likeness'
import type { Line } from './lines'
import { hasDate } from './matters'

/** What a question wants to hear: a line that answers it holds that, and the best one calls it by its name. */
export interface Wish {
  asked: RegExp
  holds: (text: string, names: readonly string[]) => boolean
  name?: RegExp
  /** Of one thing alone: a customer's amount is no answer for another one. */
  isOfOne?: true
  /** What it wants a list of. */
  kind?: string
}

const namesSomebody: Wish['holds'] = (text, names) => names.some(name => text.includes(name))

export const whereabouts: Wish = {
  asked: /在哪|哪里|哪儿|什么地方|几楼/,
  holds: text => /楼|室|厅|层/.test(text),
  name: /地点|位置|仓库/,
}

const wishes: Wish[] = [
  { asked: /谁.*负责|负责.*谁|负责人/, holds: namesSomebody, name: /负责/ },
  { asked: /谁|哪位|哪个人/, holds: namesSomebody, name: /负责|联系人|讲师/ },
  { asked: /什么时候|何时|几点|哪天|几号/, holds: hasDate, name: /时间|日期/ },
  { asked: /多少钱|多贵|价格|单价|金额/, holds: text => /\d ?元/.test(text), name: /金额|价/, isOfOne: true },
  { asked: /多少人|几个人|人数/, holds: text => /\d ?人/.test(text), name: /人数/ },
  { asked: /多少|几[个台人份次]/, holds: text => /\d/.test(text), name: /剩余|库存|人数|数量/ },
  whereabouts,
  {
    asked: /[了好完]吗|了没/,
    holds: text => /状态|进展|阶段|已|正在|通过|完成/.test(text),
    name: /状态|进展|阶段/,
  },
]
export const anything: Wish = { asked: /./, holds: () => true }

const asksForList = /哪些|有什么/

/** "2.0 版本有哪些需求？" "2.0 版本的需求有哪些？" */
function listIn(question: string): Wish | undefined {
  const [before = '', after] = question.split(asksForList)
  if (after === undefined) return undefined
  const kind = termsOf(after)[0] ?? termsOf(before).at(-1)
  return kind === undefined ? undefined : { ...anything, kind }
}

/** Whether a line stands in a list of that kind, as what is above it says. */
export const isListed = ({ isItem, heading }: Line, kind: string, place: string): boolean =>
  Boolean(isItem) && `${place}\n${heading}`.toLowerCase().includes(kind)

export const wishIn = (question: string): Wish =>
  wishes.find(({ asked }) => asked.test(question)) ?? listIn(question) ?? anything
