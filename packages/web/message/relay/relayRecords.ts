import { type Fields, copyOf, numberIn, recordsOf, textOf } from '#common/json'
import { lang } from '#common/language'
import { KWIMCache } from '#im/cache'
import type { IMMessage } from '#im/cache/messages/message'
import { type RelayRow, getImageTextPlainText } from '#im/client'

/** A list that the members of a group fill in turn. */
export interface Relay {
  groupId: string
  solitaireId: string
  /** The node of whoever began it. */
  creator: string
  title: string
  example: string
  description: string
  participantCount: number
  solitaireList: RelayRow[]
}

const me = () => KWIMCache.getRosterManager().get(KWIMCache.chat.getUserID())

export const ownRow = (content = ''): RelayRow => ({
  id: crypto.randomUUID(),
  creator: KWIMCache.chat.getUserNode(),
  content: content || `${me()?.name ?? ''} `,
})

export const readRelay = (fields: Fields): Relay => ({
  groupId: textOf(fields.groupId),
  solitaireId: textOf(fields.solitaireId),
  creator: textOf(fields.creator),
  title: textOf(fields.title),
  example: textOf(fields.example),
  description: textOf(fields.description),
  participantCount: numberIn(fields.participantCount) ?? 0,
  solitaireList: recordsOf(fields.solitaireList).map(({ id, creator, content }) => ({
    id: textOf(id),
    creator: textOf(creator),
    content: textOf(content),
  })),
})

export const blankRelay = (groupId: string): Relay => ({
  groupId,
  solitaireId: '',
  creator: KWIMCache.chat.getUserNode(),
  title: lang('#接龙'),
  example: '',
  description: '',
  participantCount: 0,
  solitaireList: [ownRow()],
})

/** A number and a mark at the beginning of a line make a row of it. Of many empty lines only the first is tried. */
const rowStart = /(?<![\r\n])[\r\n]+\d+[.,|、，。][ \t]*/

/** The first line is the title, numbered or not; what follows the last row's line describes the whole. */
export function relayOfText(text: string, groupId: string): Relay {
  const [first = '', ...pieces] = text.split(rowStart)
  const relay = blankRelay(groupId)
  const isBare = !pieces.length && !first.trim().replace(/#?接龙/, '')
  const title = relay.title + (isBare ? '' : first.replace(/^\s*#接龙/, ''))
  if (!pieces.length) return { ...relay, title }
  const last = pieces.pop()!
  // all lines of a long text would be too many
  const [lastLine = ''] = last.split(/\r?\n/, 1)
  const below = last.slice(lastLine.length).replaceAll('\r\n', '\n')
  return {
    ...relay,
    title,
    solitaireList: [...pieces, lastLine].map(ownRow),
    description: below.replace(/^[\r\n]+|(?<![\r\n])[\r\n]+$/g, ''),
  }
}

/** The text that a list is made of. */
export const sourceText = ({ data }: IMMessage): string => getImageTextPlainText(data) ?? textOf(data.content)

const isEmpty = ({ content }: RelayRow) => !content.trim()

/** What the user has done to a list since it was loaded. Only his own rows count. */
export function relayChanges(known: readonly RelayRow[], rows: readonly RelayRow[]) {
  const node = KWIMCache.chat.getUserNode()
  const own = rows.filter(row => row.creator === node && !isEmpty(row))
  const before = new Map(known.map(row => [row.id, row.content]))
  return {
    addList: own.filter(({ id }) => !before.has(id)).map(copyOf<RelayRow>),
    updateList: own.filter(({ id, content }) => before.has(id) && before.get(id) !== content),
    removeList: known
      .filter(({ id, creator }) => creator === node && !own.some(row => row.id === id))
      .map(({ id }) => id),
  }
}
