import { EVERYBODY } from '#common/ids'
import { lang } from '#common/language'
import { IMGroup } from '#im/cache/groups/group'
import { useBusEvents } from '#web/base'
import type { EditorOperation, OpenConversation, ReplyRobot } from '#web/message/writing/records'
import type { ComposerEditor } from '../editor/composerEditor'
import { mayMentionEverybody } from './candidates'
import { mentionName } from './mentions'

/**
 * Who was picked, by the mark that the name carries in the text. Any page can put a marked text on the clipboard: only
 * marks that were made here count.
 */
const picked = new Map<string, { id: string; name: string }>()

function markOf(id: string, name: string) {
  const mark = `${id} ${name}`
  picked.set(mark, { id, name })
  return mark
}

const pickIn = ({ insert, attributes }: EditorOperation) => {
  const pick = picked.get(attributes?.mention ?? '')
  return pick && typeof insert === 'string' && insert.includes(`@${pick.name} `) ? pick : undefined
}

/** Who is mentioned in the text: member → name. */
export function useMentions(
  editor: () => ComposerEditor,
  conversation: () => OpenConversation,
  replyRobots: () => readonly ReplyRobot[],
) {
  const nameInGroup = (id: string) => {
    if (id === EVERYBODY) return lang('所有人')
    const { entity } = conversation()
    const member = entity instanceof IMGroup ? entity.get(id) : undefined
    return member?.roster && mentionName(member)
  }

  const insert = (id: string, name: string, start = '') =>
    editor().insert([
      ...(start ? [{ insert: start }] : []),
      { insert: `@${name} `, attributes: { mention: markOf(id, name) } },
    ])

  /** Says who is meant by a name in the text, unless that is said already. */
  function add(id: string, name: string) {
    const text = `@${name} `
    let start = 0
    for (const operation of editor().content()) {
      const piece = typeof operation.insert === 'string' ? operation.insert : ' '
      for (let at = piece.indexOf(text); at >= 0; at = piece.indexOf(text, at + 1)) {
        if (pickIn(operation)?.name !== name) editor().mark(start + at, text.length, markOf(id, name))
      }
      start += piece.length
    }
  }

  /** Whom an answer is for stands in it once, however many messages of theirs the user chose before. */
  function mentionOnce(id: string, name: string) {
    if (!editor().text().includes(`@${name} `)) return insert(id, name)
    editor().focus()
    add(id, name)
  }

  const all = () =>
    Object.fromEntries(
      editor()
        .content()
        .flatMap(operation => pickIn(operation) ?? [])
        .map(({ id, name }) => [id, name]),
    )

  /** Who was picked in another group may be nobody here, and not everybody may call everybody. */
  function isHere(id: string) {
    const { entity } = conversation()
    if (!(entity instanceof IMGroup)) return false
    if (id === EVERYBODY) return mayMentionEverybody(entity)
    return Boolean(entity.get(id)) || replyRobots().some(({ robotUserId }) => robotUserId === id)
  }

  useBusEvents({
    atSomeBody({ id, name }, nickname) {
      if (!name) return
      insert(id, mentionName({ roster: { name }, nickname }))
      editor().moveToEnd()
    },
  })

  return {
    all,
    names: () => Object.values(all()),
    add,
    /** For a text that says only beside it who is meant. */
    addAll(names: Readonly<Record<string, string>> = {}) {
      const people = Object.entries(names)
      for (const person of people) markOf(...person)
      for (const person of people) add(...person)
    },
    /** Whether the name is in memory. */
    addKnown(id: string) {
      const name = nameInGroup(id)
      if (name) add(id, name)
      return Boolean(name)
    },
    nameInGroup,
    mentionOnce,
    /** A copied text, in which only those are mentioned who can be. */
    adopt: (content: readonly EditorOperation[]): EditorOperation[] =>
      content.map(operation => {
        const pick = pickIn(operation)
        return pick && isHere(pick.id) ? operation : { insert: operation.insert }
      }),

    /** Puts the picked members in the place of the "@" and of what was typed behind it. */
    insertPicked(ids: readonly string[], keyword: string) {
      const found = ids.flatMap(id => [[id, nameInGroup(id)] as const]).filter(([, name]) => name)
      if (!found.length) return
      editor().deleteBefore(keyword.length + 1)
      found.forEach(([id, name = ''], index) => insert(id, name, index ? '' : ' '))
    },
  }
}

export type Mentions = ReturnType<typeof useMentions>
