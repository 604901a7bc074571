import Quill, { Parchment } from 'quill'

/**
 * Says of a piece of text whom it stands for. Part of the text, it is cut, pasted, undone and kept with it. What is typed
 * behind the piece may carry it, too, and means nobody.
 */
const mentionMark = new Parchment.Attributor('mention', 'data-mention', { scope: Parchment.Scope.INLINE })

export const registerMentionMark = () => Quill.register('formats/mention', mentionMark, true)
