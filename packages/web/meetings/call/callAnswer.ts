/** What the service hears of a call. */
export const CallAnswer = { accepted: 1, declined: 2, busy: 3 } as const
