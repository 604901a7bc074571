/*
 * Holds the state of three dialogs: the order of categories, the order of to-do categories, and
 * the editor of a group. Bus events open and close them, and the component that uses this draws
 * them from the returned refs. An undefined value means closed, and opening puts a new object in,
 * since the shallow refs do not notice changes inside one.
 */
import { ref, shallowRef } from 'vue'
import { $eventbus } from '#common/eventbus'
import { lang } from '#common/language'
import type { PageEvents } from '#common/pageEvents'
import type { CategoryMember } from '#common/records'
import { DBManager } from '#im/database'
import { Toast, useBusEvents } from '#web/base'
import { type EditorResult, handleResult } from './categories'

/** The way the editor of a group opens. */
const EditorTag = { create: 2, edit: 3 } as const

interface GroupEditor {
  tag: (typeof EditorTag)[keyof typeof EditorTag]
  itemInfo: { id: string; name: string; chatList: CategoryMember[] }
  isQuickEntry: boolean
  btmListLength: number
}

type Categories = NonNullable<Awaited<ReturnType<typeof DBManager.todoMessage.getTodoCateAll>>>

const fromElsewhere = { isQuickEntry: false, btmListLength: 6 }

/** Which dialogs about categories are open. Other screens ask for them by events. */
export function useCategoryDialogs() {
  const showMsgSort = ref(false)
  /** The categories of to-dos while their order is being changed. */
  const todoSort = shallowRef<Categories>()
  const groupEditor = shallowRef<GroupEditor>()

  const onMsgSort = (isShown: boolean) => void (showMsgSort.value = isShown)

  // A flag of 1, also as the string '1', opens the dialog, and any other value closes it. A commit
  // is passed on only after closing.
  async function onTodoSort(...[{ flag, commit }]: PageEvents['onTodoSort']) {
    if (Number(flag) !== 1) {
      todoSort.value = undefined
      if (commit) $eventbus.$emit('onTodoCategoryCommit', commit)
      return
    }
    const categories = (await DBManager.todoMessage.getTodoCateAll()) ?? []
    if (categories.length) todoSort.value = categories
    else Toast(lang('暂无可排序分类'))
  }

  function onAddSessions(...[isShown, id, name, chatList]: PageEvents['addCustomSessions']) {
    if (!isShown) groupEditor.value = undefined
    else if (id && name && chatList) {
      // An empty chatList passes the check above, so a group without members can be edited. If the
      // id or the name is empty, nothing changes and an open editor stays.
      groupEditor.value = { tag: EditorTag.edit, itemInfo: { id, name, chatList }, ...fromElsewhere }
    }
  }

  function onCreateCustomGroup(...[conversation, options]: PageEvents['createCustomGroup']) {
    const itemInfo = { id: '', name: '', chatList: conversation ? [conversation] : [] }
    // The options are spread last, so they override the defaults, for example isQuickEntry.
    groupEditor.value = { tag: EditorTag.create, itemInfo, ...fromElsewhere, ...options }
  }

  function finishEditing(result: EditorResult) {
    // The id has to be read before the editor is cleared. For a new group it is the empty string.
    handleResult(result, groupEditor.value?.itemInfo.id)
    groupEditor.value = undefined
  }

  useBusEvents({
    onMsgSort,
    onTodoSort,
    addCustomSessions: onAddSessions,
    createCustomGroup: onCreateCustomGroup,
  })

  return { showMsgSort, todoSort, groupEditor, finishEditing }
}
