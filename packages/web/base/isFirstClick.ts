/**
 * Whether a click is not the second one of a double click. When the first has taken its row off the list, the second
 * meets the next row, which nobody meant.
 */
export const isFirstClick = ({ detail }: MouseEvent): boolean => detail < 2
