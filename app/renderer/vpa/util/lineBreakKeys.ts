/** The keys that begin a new line where Enter sends, by the system's habits. */
export const lineBreakKeys = /mac/i.test(navigator.userAgent) ? '⌘ ↩' : 'Ctrl+Enter'
