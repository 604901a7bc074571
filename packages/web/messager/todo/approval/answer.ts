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
