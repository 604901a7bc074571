import { fieldsOf, recordsOf, textOf } from '#common/json'
import { MESSAGE_CONTENT_TYPE } from '../constants'
import type { MessageData } from '../types'
import { cardText } from './cardText'
import { readExtend } from './extend'

const titleOf = (value: unknown) => decodeURIComponent(textOf(fieldsOf(value).title))

function textOrCard({ content, extend }: MessageData): string {
  const { responses, extend_type: kind, customData } = readExtend(extend)
  const answer = textOf(fieldsOf(recordsOf(responses)[0]?.data).text)
  if (answer) return answer
  return kind === 'universalMessage' || kind === 'robotMessage' ? cardText(customData) : textOf(content)
}

const fileName = ({ content }: MessageData) => textOf(fieldsOf(content).name)

const { TEXT, UNIVERSAL, FILE, MERGEFORWARD, SINGLEGRAPHIC, SHAREFILE, MOREGRAPHIC, LOCATION } =
  MESSAGE_CONTENT_TYPE

const readers: Partial<Record<number, (data: MessageData) => string>> = {
  [TEXT]: textOrCard,
  [UNIVERSAL]: textOrCard,
  [FILE]: fileName,
  [SHAREFILE]: fileName,
  [MERGEFORWARD]: ({ content, title }) => textOf(content) || textOf(title),
  [SINGLEGRAPHIC]: data => titleOf(data) || titleOf(data.content),
  [MOREGRAPHIC]: ({ content }) => recordsOf(content).map(titleOf).join('\n'),
  [LOCATION]({ content }) {
    const { address, subAddress } = fieldsOf(content)
    return `${textOf(address)}\n${textOf(subAddress)}`
  },
}

/** What a message is found by; empty when it says nothing in words, or cannot be read. */
export function getMatchText(data: MessageData): string {
  try {
    return readers[data.contentType]?.(data) ?? ''
  } catch {
    return ''
  }
}
