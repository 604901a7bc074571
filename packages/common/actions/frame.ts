import { type SpaceRecord } from '../records'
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
  /** Acts on what a link or another program asks of the client. */
  dispatchCallParams: action<Record<string, unknown> | null>(),
}
