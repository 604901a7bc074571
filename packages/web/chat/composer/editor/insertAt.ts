import { Delta } from 'quill'
import type { EditorOperation } from '#web/message/writing/records'

/** Puts a piece into a content that has left the editor. */
export const insertAt = (
  content: readonly EditorOperation[],
  index: number,
  piece: readonly EditorOperation[],
): EditorOperation[] =>
  new Delta([...content]).compose(new Delta().retain(index).concat(new Delta([...piece])))
    .ops as EditorOperation[]
