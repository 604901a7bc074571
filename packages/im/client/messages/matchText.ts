import { type Fields, fieldsOf } from '#common/json'
import { vuexBridge } from '#common/vuexBridge'
import { MESSAGE_CONTENT_TYPE } from '../constants'
import type { MessageData } from '../types'
import { readExtend } from './extend'

const textOf = (value: unknown) =>
  typeof value === 'string' || typeof value === 'number' ? String(value) : ''

/** Cards hold records as they are or as JSON text. */
const decoded = (value: unknown): Fields =>
  fieldsOf(value && typeof value === 'string' ? JSON.parse(value) : value)

const listOf = (value: unknown) => (Array.isArray(value) ? value.map(fieldsOf) : [])

const titleOf = (value: unknown) => decodeURIComponent(textOf(fieldsOf(value).title))

/** What a card says, in the page's language where it knows it. */
function cardText(customData: unknown): string {
  const language = vuexBridge.getLanguage().alias || 'zh-CN'
  const translated = (texts: unknown, otherwise: unknown) =>
    textOf(decoded(texts)[language]) || textOf(otherwise)
  const lines: Record<string, (view: Fields) => string[]> = {
    textView: ({ data }) => [translated(fieldsOf(data).i18n, fieldsOf(data).text)],
    linkView: ({ data }) => [translated(fieldsOf(data).i18n, fieldsOf(data).showText)],
    multiLinkView: ({ multiData }) =>
      listOf(multiData).map(({ i18n, showText }) => translated(i18n, showText)),
  }
  const { digestI18n, digestText, contentZone } = decoded(customData)
  const digest = translated(digestI18n, digestText)
  if (digest) return digest
  const views = listOf(contentZone).flatMap(view => lines[textOf(view.type)]?.(view) ?? [])
  return views.map(line => `${line}\n`).join('')
}

function textOrCard({ content, extend }: MessageData): string {
  const { responses, extend_type: kind, customData } = readExtend(extend)
  const answer = textOf(fieldsOf(listOf(responses)[0]?.data).text)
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
  [MOREGRAPHIC]: ({ content }) => listOf(content).map(titleOf).join('\n'),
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
