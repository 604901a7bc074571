export interface ShortcutSetting {
  accelerator?: string
  show?: string
  /** Another program holds the combination. */
  isRegistFailed?: boolean
}

/** How the frame looks, and the accents of every page. */
export interface Theme {
  currentTheme?: string
  /** Colour of texts and icons on the frame. Left out, the look's own. */
  headerC?: string
  /** Address of the theme's style sheet. */
  theme?: string
  primaryColor?: string
}

/** Kept on this computer for each member (`storedSettings.ts`). */
export interface UserSetting {
  // The member's own choices. They stay on this computer.
  newMsgReminder?: boolean
  newMsgIgnoreInCasting?: boolean
  isShowMsgDetails?: boolean
  isActivePromptTone?: boolean
  /** Enter sends; when off, Ctrl or Cmd with Enter does. */
  sendMsgShortcuts?: boolean
  isAutoDownload?: boolean
  digestAiOpen?: boolean
  digestGroupAiOpen?: boolean
  /** No screen reads it. */
  fileAiRobotOpen?: boolean
  zoomFactor?: number
  openLinkWay?: string
  isDisplayRecentUse?: boolean
  isLeftNavExpanded?: boolean
  /** An empty record is a shortcut that the user cleared. */
  shortcut?: { showWin?: ShortcutSetting; screenCapture?: ShortcutSetting }
  /** By itself the system's folder for downloads (`storedSettings.ts`). */
  downloadLocation?: string
  defaultSavePath?: string
  readedFriendRecv?: number
  /** The calendar's choice, which no screen reads here. */
  displayRefusedSchedule?: boolean

  // Copies of what the service keeps: these follow him to other computers.
  /** A language code or "System". */
  locale?: string
  isScheduleDialog?: boolean

  // What the tenant has set or bought, anew with each start (`tenantSettings.ts`).
  themeLink?: string
  /** The tenant's theme as it was shown last. */
  theme?: Theme
  todoModule?: number
  /** It has AI: without it no assistant sums up, and no robot is offered. */
  aiEnhance?: boolean
  superGroup?: boolean
  xtbg?: number | boolean
  superEntrance?: boolean
  advancedSpeech?: number | boolean
  securityInspection?: number | boolean
}

export const defaultUserSetting = {
  newMsgReminder: true,
  newMsgIgnoreInCasting: true,
  isShowMsgDetails: true,
  isActivePromptTone: true,
  sendMsgShortcuts: true,
  isAutoDownload: true,
  digestAiOpen: true,
  digestGroupAiOpen: true,
  fileAiRobotOpen: true,
  zoomFactor: 1,
  openLinkWay: 'systemBrowser',
  isDisplayRecentUse: true,
  isLeftNavExpanded: true,
} satisfies UserSetting

/** Whether the assistant sums up a chat, or a list of them: the tenant must have AI, and the member want it. */
export const offersSummary = (
  { aiEnhance, ...settings }: UserSetting,
  what: 'digestAiOpen' | 'digestGroupAiOpen',
): boolean => Boolean(aiEnhance && settings[what])

export function defaultShortcuts(isMac: boolean): Required<UserSetting>['shortcut'] {
  return isMac
    ? {
        showWin: { accelerator: 'Cmd+Option+S', show: '⌘ + ⌥ + S' },
        screenCapture: { accelerator: 'Cmd+Option+A', show: '⌘ + ⌥ + A' },
      }
    : {
        showWin: { accelerator: 'Ctrl+Alt+S', show: 'Ctrl + Alt + S' },
        screenCapture: { accelerator: 'Ctrl+Alt+A', show: 'Ctrl + Alt + A' },
      }
}
