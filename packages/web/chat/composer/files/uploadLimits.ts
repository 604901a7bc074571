interface UploadLimits {
  /** In bytes. Until the service has told it, nothing is too large. */
  fileMaxSizeLimit?: number
  /** Refused endings, for tenants without a list of allowed ones. */
  fileBlackList: readonly string[]
  /** The bytes go to the storage itself. */
  directBucket?: boolean
}

/** What holds for files that go into the open conversation. */
export const uploadLimits: UploadLimits = { fileBlackList: [] }

export const setUploadLimits = (change: Partial<UploadLimits>) => void Object.assign(uploadLimits, change)
