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

/** Why an installer is not taken: its signature does not hold, is somebody else's, or one of an older release. */
export type PackageRefusal = 'damaged' | 'foreign' | 'outdated'
/** "unknown": this installation names no publisher, or nobody here can read signatures. */
export type PackageOwner = 'own' | 'unknown' | PackageRefusal

export interface UpdateInvokes {
  'update.packageOwner'(file: { path: string }): PackageOwner
  /** Opens a newer installer of the client's own publisher, and removes any other. One that nobody can check stays. */
  'update.openPackage'(file: { path: string }): { state: 'opened' | 'unchecked' | 'failed' | PackageRefusal }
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
