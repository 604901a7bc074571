/**
 * Types notification events; a button may lack `data`, and `data` any of its fields.
 */
export interface NotificationEvents {
  onUrgentBedingMsg: [push: { event: string; data: unknown }]
  strongDialogCustom: [
    button: {
      data?: { type?: string; id?: string; oppositeId?: string; chatType?: string; sessionVersion?: number }
    },
  ]
}
