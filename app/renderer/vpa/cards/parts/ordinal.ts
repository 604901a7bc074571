/** How one picks a row of a list: the user says its place. */
export const ordinal = (index: number): string => `第${index + 1}个`
