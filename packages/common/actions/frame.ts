import type { Attributes, SpaceRecord } from '../records'
import { action } from './action'

export interface ErrorBoxOptions {
  title?: string
  message: string
  errorCode?: string
  noCancel?: boolean
}

export interface MenuEntry {
  serviceCode: string
  name: string
  link?: string
}

export const frameActions = {
  openNavMenu: action<MenuEntry>(),
  showErrorBox: action<ErrorBoxOptions>(),
  /** Makes the client work for another space, or for the identity there that the record names. */
  switchSpace: action<SpaceRecord>(),
}

export const callActions = {
  /**
   * Acts on what a link, a foreign page or another program asks of the client. Before a meeting or a download the user is
   * asked.
   */
  dispatchCallParams: action<Record<string, unknown> | null>(),
  /** The same for a page of the service, which has asked him itself. */
  dispatchServiceCall: action<Record<string, unknown>>(),
}

/** For programs that have asked for a meeting. */
export const meetingCallActions = {
  /** The provider reports that the user is in a meeting, or has left it: programs that asked for that are told. */
  resolveCliMeetingFromJoin: action<Attributes>(),
  resolveCliMeetingFromLeave: action(),
}
