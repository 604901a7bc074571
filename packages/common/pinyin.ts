import { pinyin } from 'pinyin-pro'

const runs = /\d+|[a-z]+|\p{Script=Han}+/giu

/** A text as it is read, without tones: "张三 Li2" → "zhang san li 2". */
export function toPinyin(text: unknown, { surname = false } = {}): string {
  if (typeof text !== 'string') return ''
  const read = (run: string) =>
    /\p{Script=Han}/u.test(run)
      ? pinyin(run, { toneType: 'none', surname: surname ? 'head' : 'off' })
      : run.toLowerCase()
  return (text.match(runs) ?? []).map(read).join(' ')
}
