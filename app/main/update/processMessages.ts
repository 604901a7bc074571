/** Between the shell and the process that replaces its files. */
export const MESSAGE_TYPES = {
  START: 'start',
  RESTART: 'restart',
  DESTROY_CLEAN: 'destroyAndClean',
  UPGRADE_NEXT: 'upgradeNext',
  UPGRADE_NOW: 'upgradeNow',
  CLOSED: 'closed',
  READY: 'ready',
  RELAUNCH: 'relaunch',
  PROGRESS: 'progress',
} as const
export type MessageType = (typeof MESSAGE_TYPES)[keyof typeof MESSAGE_TYPES]

export interface ProcessMessage {
  type: MessageType
  data?: unknown
}
