import { type Fields, isRecord, readFields, recordsOf, textOf } from '#common/json'
import { lang } from '#common/language'
import { logger } from '#common/logger'
import type { IMMessage } from '#im/cache/messages/message'

type Said = Pick<IMMessage, 'data'> | { data: Fields }

function readCustomData({ data }: Said): unknown {
  const { customData } = readFields(data.extend)
  if (typeof customData !== 'string' || !customData) return customData
  try {
    return JSON.parse(customData)
  } catch (error) {
    logger.warn({ message: '解析customData失败', extra: { error } })
  }
}

/** The list that members of a group have added themselves to; nothing for other messages. */
export function relayOf(message: Said): Fields | undefined {
  const relay = readCustomData(message)
  return isRecord(relay) && relay.isSolitaire === true ? relay : undefined
}

const longest = 5

export const isLongRelay = ({ solitaireList }: Fields) => recordsOf(solitaireList).length > longest

export function relayText({ title, example, solitaireList, description }: Fields): string {
  const entries = recordsOf(solitaireList).map(({ content }, index) => `\n${index + 1}、${textOf(content)}`)
  const exampleLine = example ? `${lang('例')} ${textOf(example)}\n` : ''
  const end = description ? `\n\n${textOf(description)}` : ''
  return `${textOf(title)}\n${exampleLine}${entries.join('')}${end}`
}

/** The beginning and the end of a long relay, which stand there until the user wants to see all of it. */
export function foldedRelay(relay: Fields): [start: string, end: string] {
  const lines = relayText(relay).split('\n')
  // an empty line counts only with its end
  const start = lines[1] ? lines.slice(0, 2) : [lines[0], '', '']
  return [start.join('\n'), lines.slice(relay.description ? -3 : -1).join('\n')]
}
