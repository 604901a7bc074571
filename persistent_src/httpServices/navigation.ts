import type { NavMenuItem } from '#common/navMenu'
import { call } from './call'

const menubar = '/ombra-vortl-portal/navbar/pc/api/v3/pc/menubar'

/** What stands in the navigation, by who put it there. */
export interface MenuItems {
  tenant?: NavMenuItem[] | null
  personal?: NavMenuItem[] | null
  sys?: NavMenuItem[] | null
}

export const navigation = {
  getMenuItems: () => call.get<MenuItems>(`${menubar}/menuitems`, {}, { signed: true }),
  addAppNavigation: (serviceCode: string) =>
    call.post(`${menubar}/personal/menuitem`, { serviceCode }, { signed: true }),
  deleteAppNavigation: (serviceCode: string) =>
    call.post(`${menubar}/delete/personal/menuitem`, { serviceCode }, { signed: true }),
  /** The whole new list, in its order. */
  saveAppNavigation: (items: { serviceCode: string }[]) =>
    call.post(`${menubar}/personal/menuitems`, items, { signed: true }),
}
