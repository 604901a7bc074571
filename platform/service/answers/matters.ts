import { likeness, termsOf } from './likeness'

/** What somebody has said. */
export interface Statement {
  speaker: string
  text: string
}

/** Words that only keep a talk going. */
const small =
  /^(?:收到|好的?|可以|没问题|谢谢|辛苦|明白|知道|了解|嗯|是的|对|早|行|欢迎|哈|ok|👍|[，,。!！~\s])+$/iu
const assignment =
  /[@#]|我来|给我|负责|交给|麻烦|辛苦|请(?!假)|需要|安排|跟进|整理|准备|确认|提交|完成|定稿|[前内]给/
const date =
  /今[天晚早]|明[天早晚]|后天|[本这下]?周[一二三四五六日天末]|[上下]午|月底|\d+ ?[月日号点]|\d:\d\d|[一二三四五六七八九十]点|[上下]班前/

const sentencesOf = (text: string) =>
  text.match(/[^。！？!?；;\n]+[。！？!?；;]*/g)?.map(one => one.trim()) ?? []

export const hasDate = (text: string): boolean => date.test(text)

/** 2: who does what until when; 1: one of both; 0: the rest. */
export const weightOf = (text: string): number => Number(assignment.test(text)) + Number(hasDate(text))

/** In a long message, what was agreed says enough. */
const longest = 80
function essence(text: string): string {
  const sentences = [...new Set(sentencesOf(text))]
  if (sentences.join('').length <= longest) return sentences.join('')
  const telling = sentences.filter(weightOf)
  return (telling.length ? telling : sentences).slice(0, 3).join('')
}

const acknowledgement = /^(?:收到|好的?|可以|没问题|明白)[，,、 ]*/

/** Whoever takes something over in a few words means what was said before. */
const isReply = (text: string) => text.length <= 15 && /^(?:我|给我|第.个)/.test(text)

/** Each matter of a talk in whole sentences, as they came. */
export function mattersOf(statements: readonly Statement[]): Statement[] {
  const matters: Statement[] = []
  for (const { speaker, text: said } of statements) {
    if (!said.trim() || small.test(said)) continue
    const text = said.trim().replace(acknowledgement, '')
    const last = matters.at(-1)
    if (last && last.speaker !== speaker && isReply(text)) last.text += `（${speaker}：${text}）`
    else matters.push({ speaker, text: essence(text) })
  }
  return matters
}

/** So many matters later, a talk has moved on. */
const reach = 100

/** What a talk's matters have come to: the newest word on each, and one of everybody before a second one. */
export function newsOf(statements: readonly Statement[], most: number): Statement[] {
  const matters = mattersOf(statements).map((matter, place) => ({
    ...matter,
    place,
    weight: weightOf(matter.text),
    terms: termsOf(matter.text),
  }))
  type Matter = (typeof matters)[number]
  /** It says most of that again, or the speaker has got on with what he was doing. */
  const isLaterWordOn = (older: Matter) => (newer: Matter) => {
    const shared = likeness(older.terms, newer.text)
    return shared > 0.5 || (shared > 0 && !older.weight && newer.speaker === older.speaker)
  }
  const turns = new Map<string, number>()
  return matters
    .filter(({ place }, _, all) => !all.slice(place + 1, place + reach).some(isLaterWordOn(all[place]!)))
    .toSorted(
      (one, other) =>
        other.weight - one.weight || other.text.length - one.text.length || one.place - other.place,
    )
    .map(matter => {
      const turn = turns.get(matter.speaker) ?? 0
      turns.set(matter.speaker, turn + 1)
      return { ...matter, turn }
    })
    .toSorted((one, other) => one.turn - other.turn)
    .slice(0, most)
    .toSorted((one, other) => Number(!one.weight) - Number(!other.weight) || one.place - other.place)
}
