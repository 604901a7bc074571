/** A page in a frame keeps its fields to itself. While it still loads, the attribute says that it will have one. */
const fields =
  'input:not([type=checkbox], [type=radio], [type=file]), textarea, [contenteditable]:not([contenteditable="false"]), iframe, controlledframe, [data-awaits-field]'

export const isField = (element: Element | null): element is HTMLElement => Boolean(element?.matches(fields))

/** Whether the user is in a field. What comes by itself, or later than it was asked for, leaves the focus there. */
export const isInField = (): boolean => isField(document.activeElement)
