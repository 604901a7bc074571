/** A page in a frame keeps its fields to itself. */
const fields = 'input, textarea, [contenteditable]:not([contenteditable="false"]), iframe, controlledframe'

/** Whether the user is in a field. What comes by itself, or later than it was asked for, leaves the focus there. */
export const isInField = (): boolean => Boolean(document.activeElement?.matches(fields))
