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

export interface UpdateInvokes {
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
