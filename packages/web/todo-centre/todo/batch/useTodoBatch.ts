/*
 * Keeps the selection within a list of to-dos and sends one decision for all of them. `selected`
 * is a map that is replaced as a whole, and its changes go through select, which keeps the field
 * on each to-do in step. A decision goes from the confirmation to the approval dialog and on to
 * run, which sends the ids and follows the request. `running` holds the batch under way apart from
 * the selection, so neither a reset nor a changed list touches it.
 */
import { computed, ref, shallowRef, watch } from 'vue'
import { readFields } from '#common/json'
import { lang } from '#common/language'
import { KWIMCache } from '#im/cache'
import type { IMTodo } from '#im/cache/todos/todo'
import { Toast, confirm } from '#web/base'
import type { ApprovalAnswer } from '../approval/answer'
import { followApproval, sendApproval } from '../approval/approve'
import { openTodoApproveDialog } from '../approval/openTodoApproveDialog'
import { hasButtons } from '../row/buttons'
import { openTodoResultDialog } from './openTodoResultDialog'

/** So many can be decided at once. */
export const maxNum = 500

export type TodoBatch = ReturnType<typeof useTodoBatch>

const signatureRules = ({ buttonConfig }: IMTodo) => readFields(readFields(buttonConfig).common)

function mark(todo: IMTodo, isSelected: boolean) {
  // Tells the cache only of real changes: ticking a 500th to-do reports that one, not the 499
  // before it.
  if (todo.select === isSelected) return
  todo.select = isSelected
  KWIMCache.changed(todo)
}

/** Many to-dos decided at once. A ticked one says so itself, by its field `select`. */
export function useTodoBatch(rows: () => IMTodo[], finished: () => void) {
  const showMutiMode = ref(false)
  const selected = shallowRef<ReadonlyMap<string, IMTodo>>(new Map())
  /** The to-dos of the batch that is under way, whatever the list shows meanwhile. */
  const running = shallowRef<ReadonlyMap<string, IMTodo>>()
  const approveCount = ref(0)

  const multiList = computed(() => (showMutiMode.value ? rows().filter(hasButtons) : []))
  // With 502 rows, 500 chosen count as all. The test for size comes first because an empty list
  // would otherwise count as fully chosen, 0 of 0.
  const isSelectAll = computed(
    () => selected.value.size > 0 && [multiList.value.length, maxNum].includes(selected.value.size),
  )

  function select(todos: IMTodo[]) {
    const next = new Map(todos.map(todo => [todo.id, todo]))
    // Has to run before `selected` is replaced, as the old map tells which to-dos still carry a
    // mark.
    for (const [id, todo] of selected.value) if (!next.has(id)) mark(todo, false)
    for (const todo of next.values()) mark(todo, true)
    selected.value = next
  }

  /** What was decided elsewhere, or by a request whose answer was lost, is not decided again. */
  watch(rows, present => {
    const chosen = [...selected.value.values()]
    const ids = new Set(present.map(({ id }) => id))
    const left = chosen.filter(({ id }) => ids.has(id))
    // New rows alone change nothing. If one of three chosen has gone, select gets the other two
    // and takes the mark off the third.
    if (left.length < chosen.length) select(left)
  })

  function reset() {
    showMutiMode.value = false
    select([])
  }

  const showToast = () => void Toast(lang('最多批量处理<%=maxNum%>条', { maxNum }))

  async function run(chosen: ReadonlyMap<string, IMTodo>, answer: ApprovalAnswer): Promise<boolean> {
    // Without a request id nothing has begun, and the dialog learns so by false. Otherwise true is
    // returned at once, and the outcome is followed in the background.
    const requestId = await sendApproval([...chosen.keys()], answer, { signMode: 'HISTORY' })
    if (!requestId) return false
    running.value = chosen
    approveCount.value = 0
    void followApproval(requestId, ({ success = {}, fail = {} }) => {
      // Refused ones count as dealt with too: two successes and one failure make 3.
      approveCount.value = Object.keys(success).length + Object.keys(fail).length
    }).then(result => {
      // Cleared before `finished` is called, so the caller no longer finds a batch under way.
      // `finished` follows whether the result is known or not.
      running.value = undefined
      if (result) openTodoResultDialog(result, id => chosen.get(id)?.title ?? '')
      else Toast(lang('审批结果未知，请稍后查看'))
      finished()
    })
    return true
  }

  function openDialog(callBackExecType: string) {
    // Held fast here, so the answer goes to the same to-dos from which the rules were drawn, even
    // if the selection changes while the dialog is open.
    const chosen = selected.value
    // One to-do that asks for a signature is enough to ask it of the whole batch.
    const rules = [...chosen.values()].map(signatureRules)
    openTodoApproveDialog({
      info: {
        callBackExecType,
        primaryId: [...chosen.keys()][0]!,
        withcloudsignature: rules.some(({ withcloudsignature }) => withcloudsignature),
      },
      hasSign: rules.some(({ usecloudsignature }) => usecloudsignature),
      isMultiApprove: true,
      canPreviewHistorySign: chosen.size === 1,
      approveConfirm: answer => run(chosen, answer),
    })
  }

  return {
    showMutiMode,
    isSelectAll,
    selectedConut: computed(() => selected.value.size),
    isApproving: computed(() => running.value !== undefined),
    approveCount,
    total: computed(() => running.value?.size ?? 0),

    /** Begins, or gives up. */
    multiClick() {
      if (showMutiMode.value) reset()
      else showMutiMode.value = true
    },

    todoSelect(id: string) {
      const todo = KWIMCache.getTodoManager().get(id)
      if (!todo) return
      const others = [...selected.value.values()].filter(chosen => chosen.id !== id)
      // Comes before the limit is tested, so that a ticked one can be let go when 500 are chosen.
      if (selected.value.has(id)) return select(others)
      if (others.length >= maxNum) return showToast()
      select([...others, todo])
    },

    selectAllClick() {
      if (isSelectAll.value) return select([])
      if (multiList.value.length > maxNum) showToast()
      // Beyond the limit the first 500 in the order of the list are taken, and the toast says why
      // the rest is not.
      select(multiList.value.slice(0, maxNum))
    },

    approveClick(isAgreed: boolean) {
      const num = selected.value.size
      if (!num) return
      confirm({
        title: lang('批量处理'),
        message: lang('当前已选<%=num%>条单据，确定批量处理所选单据吗?', { num }),
        success: () => openDialog(isAgreed ? 'agree' : 'reject'),
      })
    },

    /** Another list is on the screen: nothing is chosen any more. A batch that is under way goes on. */
    reset,
  }
}
