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

const letters = new Map<string, string>()

/** The letter with which all readings of a sign begin; nothing when they begin with several. */
function onlyLetter(sign: string): string {
  const known = letters.get(sign)
  if (known !== undefined) return known
  const found = new Set(
    pinyin(sign, { toneType: 'none', multiple: true, type: 'array' }).map(reading => reading.charAt(0)),
  )
  const letter = found.size === 1 ? [...found].join('') : ''
  letters.set(sign, letter)
  return letter
}

/** The letter under which a name stands, surnames as they are read: "单雄信" → "s". Few signs need the whole name. */
export function initialOf(name: string): string {
  const [sign = ''] = name.match(/[a-z]|\p{Script=Han}/iu) ?? []
  const letter = /[a-z]/i.test(sign) ? sign.toLowerCase() : sign && onlyLetter(sign)
  return letter || toPinyin(name, { surname: true }).charAt(0)
}
