/** How many seconds a sent message can be recalled. */
export const recallTime = 120

/** The same in groups that are no company's own. */
export const openRecallTime = 3600
