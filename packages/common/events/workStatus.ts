export interface WorkStatusEvents {
  toggleChooseOwnness: [show?: boolean, left?: string]
  /** A status id edits that status, "add" makes a new one. */
  initOwnness: [status?: string | number]
}
