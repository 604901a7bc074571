/** How many seconds a sent message can be recalled. */
export const recallTime = 120
