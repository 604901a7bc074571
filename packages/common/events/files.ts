import type { AddTransferFilePayload, LiveTransfer } from '../transfer'

export interface FilesEvents {
  /** The transfer host keeps the callbacks of a chat's transfer with its first file. */
  addTransferFile: [request: AddTransferFilePayload]
  /** By the service's id; an upload, which has none yet, by its `fileId`. */
  removeTransferFile: [file: { fid: string; state?: string }]
  retryTransferFile: [fileId: string]
  showTransferFileList: [source?: { callFromBrowser?: boolean }]
  handleWasteData: []
  imFileTransferFinished: [source: unknown]
  libraryRootFileFinished: [record: LiveTransfer]
}
