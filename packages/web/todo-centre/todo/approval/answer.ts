/** What the user says in the approval dialog. */
export interface ApprovalAnswer {
  callBackExecType: string
  suggestion: string
  /** The signature: a drawn picture, or the address of the last one. Empty without any. */
  imageData: string
  signMode: 'sign_name' | 'sign_history'
  /** A signature was taken away. */
  forceNoSignFlag: boolean
}

export interface ApprovalInfo {
  /** Stands in the comment at first. */
  suggestion?: string
  callBackExecType: string
  /** Its last signature is offered. */
  primaryId: string
  tenantId?: string
  withcloudsignature?: boolean
}

/** What the application says of signatures. */
export interface SignatureRules {
  /** One can be given. */
  usecloudsignature?: unknown
  /** One must be given. */
  cloudsignature?: unknown
  /** The last one is chosen at first. */
  withcloudsignature?: unknown
}

export interface ApproveDialog {
  info?: ApprovalInfo
  /** Hands the decision in. The dialog stays, with all that was entered, unless this says that it was taken. */
  approveConfirm: (answer: ApprovalAnswer) => Promise<boolean>
  commentRequire?: boolean
  hasSign?: boolean
  cloundSign?: SignatureRules
  /** For many to-dos, or for one that was ticked. */
  isMultiApprove?: boolean
  /** Each of several to-dos may have another last signature. */
  canPreviewHistorySign?: boolean
}
