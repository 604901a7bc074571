import type { Bounds } from '#constant/records'
import type { CastEvent } from '#constant/screenCast'

/** A pop-up that a page asks for; the click handler stays in the page under `callbackId`. */
export interface NotificationRequest {
  id?: string
  title: string
  message: string
  icon?: string
  data?: unknown
  tag?: string
  callbackId?: string
  timeout?: number
}

/** What the pop-up's page shows. */
export interface NotificationCard {
  id: string
  title: string
  message: string
  icon: string
  data: unknown
  senderWebContentsId: number
  callbackId: string
}

export interface NotificationStatus {
  supported: boolean
  systemEnabled: boolean
  enabled: boolean
}

interface DragOffset {
  offsetX: number
  offsetY: number
}

export interface NotificationInvokes {
  'notification.custom.show'(request: NotificationRequest): { id: string; mode: 'show' | 'queue' | 'replace' }
  /** False where it was meant for another notice, or for what lay there before. */
  'notification.custom.click'(card?: Pick<NotificationCard, 'id'>): boolean
  'notification.custom.close'(card?: Pick<NotificationCard, 'id'>): boolean
  /** True when the drag dismissed the pop-up. */
  'notification.custom.dragEnd'(offset: DragOffset): boolean
  'notification.getStatus'(): NotificationStatus
}

export interface NotificationMessages {
  'notification.custom.ready': [measured: { id: string; height: number }]
  'notification.custom.dragMove': [offset: DragOffset]
}

export interface NotificationPageMessages {
  'notification.custom.render': [card: NotificationCard]
  'notification.custom.hide': []
  'notification.custom.callback': [
    click: Pick<NotificationCard, 'callbackId' | 'data' | 'senderWebContentsId'>,
  ]
  'notification.custom.release': [request: Pick<NotificationCard, 'callbackId' | 'senderWebContentsId'>]
}

export interface WidgetEntry extends Partial<Bounds> {
  id: string
  url: string
  enabled?: boolean
}

export interface WidgetInvokes {
  'widget.getConfig'(): WidgetEntry[]
  /** Opens one widget, or without an entry all saved ones; answers page ids by address. */
  'widget.create'(entry?: WidgetEntry): Record<string, number>
  'widget.close'(widget: { id: string }): void
  'widget.reloadSelf'(): boolean
}

export interface WidgetMessages {
  'widget.refresh': [ids?: string | string[] | { id?: string; ids?: string[] }]
  'widget.dragMove': [offset: { moveX: number; moveY: number }]
  'widget.changeLanguages': [entries: { id: string; url: string }[]]
  'widget.syncStateClose': []
}

export interface WidgetPageMessages {
  'widget.syncState': [id: string]
}

/** What a capture page shows: PNG in the display's own pixels. Without one the page grabs the display itself. */
export interface CapturedScreen {
  thumbnail?: Uint8Array
  screenWidth: number
  screenHeight: number
}

/** Pictures of the user's selection are JPEG data addresses. */
export type CaptureEvent =
  | { action: 'close-window' | 'change-always-on-top' | 'img-load' }
  /** Whether the user writes on the picture now. */
  | { action: 'editing-text'; data: boolean }
  | { action: 'write-image'; data: { dataURL: string } }
  | { action: 'download-file'; data: string }

export interface CaptureMessages {
  'capture-event': [event: CaptureEvent]
}

export interface CapturePageMessages {
  'capture-screen': [screen: CapturedScreen]
  'notify-clear-view': []
  shortCutCaptureFinished: [result?: unknown]
  'bjcast-stopAndNotifyWindow': []
  'bjcast-event': [event: CastEvent]
}
