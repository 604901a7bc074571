/** Pages without a screen yet, with their titles: they say so. Whoever builds one takes its line out. */
export const notBuiltPages = {
  /** What the browser's program shows besides its tabs. */
  BrowserPages: '浏览器',
  ScreenCast: '投屏',
  Notification: '通知',
  /** The panels that host them are there. */
  AssistantPages: '智能助手',
} as const

export const notBuiltError = (name: string): Error => new Error(`notBuilt: ${name}`)
