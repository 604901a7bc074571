import { lang } from '#common/language'
import { IMGroup } from '#im/cache/groups/group'
import { useBusEvents } from '#web/base'
import type { ComposerEditor } from '../editor/composerEditor'
import type { OpenConversation } from '../records'
import { EVERYBODY, mentionName } from './mentions'

/** Who was picked while the text was written: member → name. */
export function useMentions(editor: () => ComposerEditor, conversation: () => OpenConversation) {
  let atUser: Record<string, string> = {}

  const nameInGroup = (id: string) => {
    const { entity } = conversation()
    const member = entity instanceof IMGroup ? entity.get(id) : undefined
    return member?.roster && mentionName(member)
  }

  /** Stands at the cursor, unless the text has it already. */
  function mention(id: string, name: string) {
    if (editor().text().includes(`@${name} `)) editor().focus()
    else editor().insert([{ insert: `@${name} ` }])
    atUser[id] = name
  }

  useBusEvents({
    atSomeBody({ id, name }, nickname) {
      if (name) mention(id, mentionName({ roster: { name }, nickname }))
    },
  })

  return {
    all: () => atUser,
    names: () => Object.values(atUser),
    reset: (names: Record<string, string> = {}) => void (atUser = { ...names }),
    add: (names: Record<string, string>) => void Object.assign(atUser, names),
    nameInGroup,
    mention,

    /** Puts the picked member in the place of the "@" and of what was typed behind it. */
    insertPicked(id: string, keyword: string) {
      const name = id === EVERYBODY ? lang('所有人') : nameInGroup(id)
      if (!name) return
      editor().deleteBefore(keyword.length + 1)
      editor().insert([{ insert: ` @${name} ` }])
      // not before: an empty text mentions nobody
      atUser[id] = name
    },
  }
}

export type Mentions = ReturnType<typeof useMentions>
