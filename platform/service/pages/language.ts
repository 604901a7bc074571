import { defaultLang, matchLocale } from '#common/locales'
import type { Call } from '../http/call'
import type { Records } from '../personal/records'
import { inAllLanguages } from './texts/index'

type Choices = Pick<Records, 'list'>

/** What a member has chosen in his settings; whoever follows his system is met in what it spoke then. */
function choiceOf(records: Choices, member: number): string | undefined {
  const [chosen] = records.list(member, 'language')
  return chosen?.spoken ?? chosen?.code
}

/** The language of what reaches a member unasked. */
export const languageFor = (records: Choices, member: number): string =>
  choiceOf(records, member) ?? defaultLang

/** What the visitor's browser speaks. */
export const spokenIn = ({ received }: Pick<Call, 'received'>): string =>
  matchLocale(received.headers['accept-language']?.split(',')[0] || defaultLang).lang

/** Clients say it in the address or in their user agent. */
const saidIn = ({ received: { query, headers } }: Pick<Call, 'received'>) =>
  query.locale || query.language || query.lang || /ocale=(\w+)/.exec(headers['user-agent'] ?? '')?.[1]

/** What the client says. Else the member's choice counts, then what his browser speaks. */
export function languageOf(
  call: Pick<Call, 'backend' | 'received'>,
  member = call.backend.sessions.memberOf(call.received),
): string {
  const said = saidIn(call)
  if (said) return matchLocale(said).lang
  return (member !== undefined && choiceOf(call.backend.records, member)) || spokenIn(call)
}

/** What the company writes is in its own language: strangers find all around it in the same one. */
export const languageToRead = (call: Call): string =>
  saidIn(call) || call.backend.sessions.memberOf(call.received) !== undefined ? languageOf(call) : defaultLang

export type Translate = (source: string, values?: Record<string, string>) => string

/** Texts in a language; "{name}" gives way to its value. */
export const translator =
  (language: string): Translate =>
  (source, values = {}) =>
    (inAllLanguages(source)[language] ?? source).replace(
      /\{(\w+)\}/g,
      (place, name: string) => values[name] ?? place,
    )

/** For a message, which members read in their own languages. */
export const inEachLanguage = (write: (t: Translate) => string): Record<string, string> =>
  Object.fromEntries(Object.keys(inAllLanguages('')).map(code => [code, write(translator(code))]))

/** For whoever asks. */
export const translatorFor = (call: Call): Translate => translator(languageOf(call))

/** For what reaches a member unasked. */
export const translatorOf = (records: Choices, member: number): Translate =>
  translator(languageFor(records, member))
