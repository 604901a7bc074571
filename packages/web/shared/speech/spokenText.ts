import { type Fields, fieldsOf, recordsOf, textOf } from '#common/json'

const wordsOf = (result: Fields) =>
  recordsOf(result.ws)
    .map(({ cw }) => textOf(recordsOf(cw)[0]?.w))
    .join('')

/** Puts a transcript together of results that the service may still change: what is pending, it says anew. */
export function spokenText() {
  let settled = ''
  let pending = ''

  return {
    take(result: unknown): void {
      const { pgs } = fieldsOf(result)
      const words = wordsOf(fieldsOf(result))
      if (!pgs) return void (settled += words)
      if (pgs === 'apd') settled = pending
      pending = settled + words
    },
    get text(): string {
      return pending || settled
    },
  }
}
