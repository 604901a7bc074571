import { ref } from 'vue'
import type { IMTodo } from '#im/cache/todos/todo'

/** Many to-dos approved at once. A ticked one says so itself, by its field `select`. */
export function useTodoBatch(_rows: () => IMTodo[]) {
  const showMutiMode = ref(false)
  return {
    showMutiMode,
    /** Begins, or gives up. */
    multiClick: () => {},
    todoSelect: (_id: string) => {},
    /** Another list is on the screen: nothing is chosen any more. A batch that is under way goes on. */
    reset: () => void (showMutiMode.value = false),
  }
}

export type TodoBatch = ReturnType<typeof useTodoBatch>
