export type { LoadedNotification, NotificationHistory } from './notifyManager'
export { type NotifyManager, createNotifyManager } from './notifyManager'
export { type ReceiptsManager, type TodoDigest, createReceiptsManager } from './receiptsManager'
export { type TemplateManager, type Templates, createTemplateManager } from './templateManager'
