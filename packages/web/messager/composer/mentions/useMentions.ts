import { EVERYBODY } from '#common/ids'
import { lang } from '#common/language'
import { IMGroup } from '#im/cache/groups/group'
import { useBusEvents } from '#web/base'
import type { ComposerEditor } from '../editor/composerEditor'
import type { OpenConversation } from '../records'
import { mentionName } from './mentions'

/** Who was picked while the text was written: member → name. */
export function useMentions(editor: () => ComposerEditor, conversation: () => OpenConversation) {
  let atUser: Record<string, string> = {}

  const nameInGroup = (id: string) => {
    if (id === EVERYBODY) return lang('所有人')
    const { entity } = conversation()
    const member = entity instanceof IMGroup ? entity.get(id) : undefined
    return member?.roster && mentionName(member)
  }

  /** Somebody else of that name may have been picked before, and deleted again. */
  function dropDeleted(name: string) {
    if (editor().text().includes(`@${name} `)) return
    for (const id of Object.keys(atUser)) if (atUser[id] === name) delete atUser[id]
  }

  function insert(id: string, name: string, start = '') {
    dropDeleted(name)
    editor().insert([{ insert: `${start}@${name} ` }])
    // not before: an empty text mentions nobody
    atUser[id] = name
  }

  /** Whom an answer is for stands in it once, however many messages of theirs the user chose before. */
  function mentionOnce(id: string, name: string) {
    if (!editor().text().includes(`@${name} `)) return insert(id, name)
    editor().focus()
    atUser[id] = name
  }

  useBusEvents({
    atSomeBody({ id, name }, nickname) {
      if (!name) return
      insert(id, mentionName({ roster: { name }, nickname }))
      editor().moveToEnd()
    },
  })

  return {
    all: () => atUser,
    names: () => Object.values(atUser),
    reset: (names: Record<string, string> = {}) => void (atUser = { ...names }),
    add: (id: string, name: string) => void (atUser[id] = name),
    /** Whether the name is in memory. */
    addKnown(id: string) {
      const name = nameInGroup(id)
      if (name) atUser[id] = name
      return Boolean(name)
    },
    nameInGroup,
    mentionOnce,

    /** Puts the picked members in the place of the "@" and of what was typed behind it. */
    insertPicked(ids: readonly string[], keyword: string) {
      const picked = ids.flatMap(id => [[id, nameInGroup(id)] as const]).filter(([, name]) => name)
      if (!picked.length) return
      editor().deleteBefore(keyword.length + 1)
      picked.forEach(([id, name = ''], index) => insert(id, name, index ? '' : ' '))
    },
  }
}

export type Mentions = ReturnType<typeof useMentions>
