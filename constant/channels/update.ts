/** What the page tells the updater. */
export interface UpdateSignal {
  type: 'changeFeedUrl' | 'quitAndInstall' | 'cancelDownload'
  feedUrl?: string
}

/** How an update stands; `type` is one of the update family's names. */
export interface UpdateMessage {
  type: `update.${string}`
  des?: unknown
  info?: unknown
}

type Applied = { success: true } | { success: false; error: string }

/** Whose an installer is. "unknown": this deployment names no publisher. */
export type PackageOwner = 'own' | 'foreign' | 'unknown'

export interface UpdateInvokes {
  'update.packageOwner'(file: { path: string }): PackageOwner
  /**
   * Opens an installer of the client's own publisher, and removes any other. Without a publisher it is left to the user,
   * who is shown where it lies.
   */
  'update.openPackage'(file: { path: string }): { state: 'opened' | 'shown' | 'foreign' | 'failed' }
  'update.dmgApply'(update: { dmgPath: string }): Applied
  'update.zipApply'(update: { zipPath: string }): Applied
}

export interface UpdateMessages {
  'update.eleSignals': [signal: UpdateSignal]
  'update.incStartUp': [data: { manifest: unknown }]
  'update.incImmediateUpdate': [data?: unknown]
  'update.incNextUpdate': [data?: unknown]
  'update.incClearCache': [data?: unknown]
}

export interface UpdatePageMessages {
  'update.sendRendererMessage': [message: UpdateMessage]
}
