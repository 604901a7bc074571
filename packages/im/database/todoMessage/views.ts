/*
 * Splits items by `doneStatus` into to do and done; -1 belongs to neither.
 */
import type { TodoView } from './records'

const toDo = 'doneStatus = 0'
const done = 'doneStatus NOT IN (0, -1)'

/**
 * An undefined view becomes NaN and so counts as done.
 */
export const isToDo = (view: TodoView | undefined) => Number(view) === 0

/** The items of a view. */
export const inView = (view: TodoView | undefined) => (isToDo(view) ? toDo : done)
