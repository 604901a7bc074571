/** What the service's pages in a browser tab ask of the client by window messages. Their other messages stay with them. */
export const tabRequests = [
  'openWin',
  'UPLOAD_NEWVERSION',
  'tolva_pc_leave_ai/today',
  'tolva_pc_leave_ai/close',
  'FILE_UPLOADFILE',
  'FILE_UPLOADFOLDER',
  'DRAG_UPLOAD',
  'FILE_DOWNLOAD',
  'switchToAgent',
] as const

export type TabRequest = (typeof tabRequests)[number]
