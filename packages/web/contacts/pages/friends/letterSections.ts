import { initialOf } from '#common/pinyin'

export interface LetterSection<Person> {
  letter: string
  list: Person[]
}

/** Names of other signs, digits among them, have no letter. */
const pronounceable = /^[\u4E00-\u9FA5a-z\s'-]+$/i
const noLetter = '#'

/** Made once: comparing without one takes a hundred times as long. */
const collator = new Intl.Collator('zh-Hans-CN', { sensitivity: 'accent' })

function findLetter(name: string): string {
  const letter = pronounceable.test(name) ? initialOf(name).toUpperCase() : ''
  return /^[A-Z]$/.test(letter) ? letter : noLetter
}

const letters = new Map<string, string>()

/** Reading thousands of names anew at each visit would keep the user waiting. */
function letterOf(name: string): string {
  const letter = letters.get(name) ?? findLetter(name)
  letters.set(name, letter)
  return letter
}

const rank = (letter: string) => (letter === noLetter ? '~' : letter)

/** People under the first letters of their names, as they are read. Those without a letter come last. */
export function letterSections<Person extends { name?: string }>(
  people: readonly Person[],
): LetterSection<Person>[] {
  const sections = new Map<string, Person[]>()
  for (const person of people) {
    const letter = letterOf(person.name ?? '')
    const list = sections.get(letter)
    if (list) list.push(person)
    else sections.set(letter, [person])
  }
  return [...sections]
    .toSorted(([one], [other]) => (rank(one) < rank(other) ? -1 : 1))
    .map(([letter, list]) => ({
      letter,
      list: list.toSorted((one, other) => collator.compare(one.name ?? '', other.name ?? '')),
    }))
}
