/**
 * The desktop runtime as the shell sees it. Chromium shows the pages; `Desktop` stands for the services of the
 * operating system. Handles are opaque, arguments and answers are plain data. What is only told about (address,
 * title, bounds, state) is a property that always holds the latest value; what does something is a function.
 *
 * Headless, everything keeps its contract in memory. Where that shows, a comment begins with "Headless:".
 */
export type * from './types/common'
export type * from './types/start'
export type * from './types/windows'
export type * from './types/pages'
export type * from './types/messages'
export type * from './types/sessions'
export type * from './types/desktop'
