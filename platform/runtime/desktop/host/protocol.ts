import type { MenuItem, Point, ProcessUsage } from '#runtime/types'

/** Bytes travel in base 64. */
export interface CopiedContent {
  text?: string
  html?: string
  image?: string
  files?: string[]
}

export interface TrayLook {
  icon?: string
  tooltip?: string
  title?: string
  menu?: MenuItem[]
}

export interface FileDialog {
  title?: string
  /** In the form of the system's own dialogs. */
  filter?: string
  folder?: string
  name?: string
}

/** A value of the registry, below the user's own keys unless told; the name '' stands for the key's own value. */
export interface RegistryPlace {
  key: string
  name: string
}

/** What a host does. `unknown` answers have a form of their own on each system. */
export interface HostCalls {
  displays: [request: void, answer: unknown]
  cursor: [request: void, answer: Point]
  /** Makes the icon, or changes what is named of it. */
  setTray: [request: { id: number } & TrayLook, answer: void]
  removeTray: [request: { id: number }, answer: void]
  showNotice: [request: { id: number; title: string; body: string; silent: boolean }, answer: void]
  closeNotice: [request: { id: number }, answer: void]
  readClipboard: [request: { form: keyof CopiedContent }, answer: string | string[] | null]
  /** Takes the place of all that was copied. */
  writeClipboard: [request: CopiedContent, answer: void]
  moveToTrash: [request: { path: string }, answer: void]

  // On Windows alone; elsewhere tools of the system do it.

  /** Modifiers and key as the system counts them. False when another program has them. */
  registerKey: [request: { id: number; modifiers: number; code: number }, answer: boolean]
  unregisterKey: [request: { id: number }, answer: void]
  /** Seconds. */
  idleTime: [request: void, answer: number]
  keepAwake: [request: { screen: boolean; system: boolean }, answer: void]
  isOnBattery: [request: void, answer: boolean]
  /** The browser's windows on the screen, of a browser that the process has started. */
  windows: [request: { parent: number }, answer: number[]]
  /** What is missing stays as it is. */
  changeWindow: [
    request: {
      window: number
      hidden?: boolean
      /** Above all others. */
      top?: boolean
      taskbar?: boolean
      opacity?: number
      enabled?: boolean
      attention?: boolean
      /** 0 for none. */
      parent?: number
    },
    answer: void,
  ]
  openFiles: [request: FileDialog & { folders: boolean; multiple: boolean }, answer: string[]]
  saveFile: [request: FileDialog, answer: string]
  /** The index of the pressed button; -1 when the box was closed another way. */
  ask: [
    request: { type: string; title: string; text: string; buttons: string[]; preset: number },
    answer: number,
  ]
  /** The same with a field, in which `value` stands. */
  askText: [
    request: HostCalls['ask'][0] & { value: string; isSecret: boolean },
    answer: { pressed: number; text: string },
  ]
  /** Bytes that only this user reads back. */
  protect: [request: { data: string }, answer: string]
  unprotect: [request: { data: string }, answer: string]
  folders: [request: void, answer: { downloads: string; desktop: string; documents: string }]
  /** Numbers come as text. */
  readRegistry: [request: RegistryPlace & { ofMachine?: boolean }, answer: string | null]
  /** Without a value it removes the one that is there. */
  writeRegistry: [request: RegistryPlace & { value?: string }, answer: void]
  /** Runs a program, or opens an address or a file with the user's program for it. */
  start: [request: { target: string; words?: string }, answer: void]
  usage: [request: { pids: number[] }, answer: Omit<ProcessUsage, 'cpu'>[]]
}

export type PowerEvent = 'suspend' | 'resume' | 'lock' | 'unlock' | 'shutdown'

/** What a host tells by itself. */
export type HostEvents = {
  tray: [{ id: number; what: 'click' | 'doubleClick' | 'rightClick' } & Point]
  menu: [{ id: number; item: string }]
  notice: [{ id: number; what: 'click' | 'closed' }]
  power: [PowerEvent]
  /** The displays, their sizes or their panels are others. */
  displays: []
  /** A key that `registerKey` has named. */
  key: [id: number]
  /** The source of power may be another. */
  supply: []
  openLink: [url: string]
  activate: []
}
