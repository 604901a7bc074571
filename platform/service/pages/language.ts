import { defaultLang, matchLocale } from '#common/locales'
import type { Call } from '../http/call'
import type { Records } from '../personal/records'
import { inAllLanguages } from './texts'

const followsSystem = 'System'

/** What a member has chosen in his settings. */
const chosenBy = (records: Pick<Records, 'list'>, member?: number) =>
  member === undefined ? undefined : records.list(member, 'language')[0]?.code

/** Clients say it in the address or in their user agent. Else the member's choice counts, then what his browser speaks. */
export function languageOf(
  { backend, received }: Pick<Call, 'backend' | 'received'>,
  member = backend.sessions.memberOf(received),
): string {
  const { query, headers } = received
  const said =
    query.locale || query.language || query.lang || /ocale=(\w+)/.exec(headers['user-agent'] ?? '')?.[1]
  const chosen = said || chosenBy(backend.records, member)
  const spoken = headers['accept-language']?.split(',')[0]
  return matchLocale((chosen === followsSystem ? spoken : (chosen ?? spoken)) || defaultLang).lang
}

export type Translate = (source: string, values?: Record<string, string>) => string

/** Texts in a language; "{name}" gives way to its value. */
export const translator =
  (language: string): Translate =>
  (source, values = {}) =>
    (inAllLanguages(source)[language] ?? source).replace(
      /\{(\w+)\}/g,
      (place, name: string) => values[name] ?? place,
    )

/** The same for whoever asks. */
export const translatorFor = (call: Call, member?: number): Translate => translator(languageOf(call, member))

/** For what reaches a member unasked. */
export const translatorOf = (records: Pick<Records, 'list'>, member: number): Translate =>
  translator(chosenBy(records, member) ?? defaultLang)
