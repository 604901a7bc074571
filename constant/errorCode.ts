/** How an action ended, as its reply record tells the page. */
export const ErrorCode = {
  SUCCESS: 0,
  /** The shell's handler threw. */
  SHELL_HANDLER_ERROR: 10001,
  /** Neither the page nor the shell knows the action. */
  NO_PAGE_HANDLER: 10002,
  /** A page-local handler threw. */
  PAGE_HANDLER_ERROR: 10003,
  PARAMETER_ERROR: 10004,
  CREATE_FOLDER_ERROR: 10005,
} as const
export type ErrorCode = (typeof ErrorCode)[keyof typeof ErrorCode]
