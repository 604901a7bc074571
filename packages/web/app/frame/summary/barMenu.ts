/*
 * Builds the context menu of the navigation bar and carries out what is chosen there: editing,
 * changing the width, showing recent use again and removing an entry. State is read from the user
 * and tenant stores when the menu opens, so the labels fit that moment. Changes go out through the
 * stored settings or the navigation service.
 */
import { AppEditorScene } from '#common/constants'
import { lang } from '#common/language'
import { pageActions } from '#common/pageActions'
import { saveUserSettings } from '#common/storedSettings'
import { isError, serviceApi } from '#http'
import { type MenuItem, Toast, showContextMenu, useTenantStore, useUserStore } from '#web/base'
import { reportNavUsage } from '#common/reportNavUsage'

/**
 * Wide as long as the user has not chosen otherwise.
 */
export const isBarWide = () => useUserStore().userSetting.isLeftNavExpanded ?? true

export const stretchBar = () => saveUserSettings({ isLeftNavExpanded: !isBarWide() })

/** Opens the editor of the entries that the user put into the navigation. */
export function editNavigation() {
  pageActions
    .openApplicationEditor({
      title: lang('编辑导航栏'),
      commonAppArr: useTenantStore().navMenu.personalMenuList,
      sceneType: AppEditorScene.NAV_EDIT,
    })
    .catch(() => {})
  // Counts the opening of the editor, whatever comes of it: the promise above is not awaited.
  reportNavUsage('edit_nav_menu')
}

/** Takes one of the user's own entries out of the navigation. Says whether it has gone. */
async function removeEntry(serviceCode: string) {
  // On an error nothing else happens: no message, and `removed` is not called.
  if (isError(await serviceApi.navigation.deleteAppNavigation(serviceCode))) return false
  void useTenantStore().redirectNavRoute()
  Toast({ message: lang('移除成功'), type: 'success', position: 'top' })
  return true
}

interface BarMenuOptions {
  /** The entry under the pointer. */
  serviceCode?: string
  /**
   * Called only once the service has accepted the removal.
   */
  removed: (serviceCode: string) => void
  closePopover: () => void
}

/** The navigation's context menu. */
export function showBarMenu(
  { pageX, pageY }: MouseEvent,
  { serviceCode, removed, closePopover }: BarMenuOptions,
) {
  // Only personal entries can be removed. Without a code, or with that of another entry, this
  // stays undefined and the menu offers no removal. Codes are compared as strings, so 5 matches
  // '5'.
  const own = useTenantStore().navMenu.personalMenuList.find(
    entry => serviceCode && String(entry.serviceCode) === String(serviceCode),
  )
  const remove = async (code: string) => void ((await removeEntry(code)) && removed(code))
  const andClose = (act: () => void) => () => {
    act()
    closePopover()
  }
  const isWide = isBarWide()
  const menuTemplate: MenuItem[] = [
    { label: lang('编辑导航栏'), icon: 'icon-nav-edit', click: andClose(editNavigation) },
    isWide
      ? { label: lang('收起导航栏'), icon: 'icon-to-left', click: andClose(stretchBar) }
      : { label: lang('展开导航栏'), icon: 'icon-to-right', click: andClose(stretchBar) },
  ]
  // Strictly false: a setting that was never made does not bring up this item.
  if (useUserStore().userSetting.isDisplayRecentUse === false) {
    const click = () => saveUserSettings({ isDisplayRecentUse: true })
    menuTemplate.push({ label: lang('开启最近使用'), icon: 'icon-talk_later_normal', click })
  }
  if (own) {
    const click = () => void remove(own.serviceCode)
    // Put in front, so that removal is the first item.
    menuTemplate.unshift({ label: lang('从导航栏移除'), icon: 'icon-nav-remove', click })
  }
  showContextMenu({ pageX: pageX + 15, pageY }, { menuTemplate })
}
