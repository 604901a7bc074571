/*
 * Holds what the settings dialog needs: whether it is shown, where it is anchored and whether the
 * application starts at login. Events of the page and the message of the shell end in the same
 * open, while close tells the caller through its callback. It has to be called inside an effect
 * scope, which ends the listening to the shell.
 */
import { onScopeDispose, ref } from 'vue'
import { $eventbus } from '#common/eventbus'
import type { PageEvents } from '#common/pageEvents'
import { askShell, hasShell, hearShell } from '#common/shell'
import { reportNavUsage } from '#common/reportNavUsage'
import { useBusEvents } from '#web/base'

type Place = PageEvents['openSettingDialog'][0]

/**
 * No answer and a failed question both count as off.
 */
async function startsAtLogin() {
  const settings = await askShell('app-getLoginItemSettings').catch(() => undefined)
  return settings?.openAtLogin ?? false
}

/** The settings, which other screens and the system's menu open too. */
export function useSettingDialog(closed: () => void) {
  const isShown = ref(false)
  const openAtLogin = ref(true)
  const anchorParams = ref<Place>()

  async function open(place: Place) {
    $eventbus.$emit('closeMenu')
    reportNavUsage('korvane_settings_main', '设置')
    anchorParams.value = place
    // Asked before the dialog is shown, so the switch does not flip before the user's eyes.
    if (hasShell()) openAtLogin.value = await startsAtLogin()
    isShown.value = true
  }
  function close() {
    // A request to close may come while nothing is shown; the caller must not hear of it.
    if (!isShown.value) return
    isShown.value = false
    closed()
  }

  const onOpen = (place: Place) => void open(place)
  const onOpenAtLogin = (isOn: boolean) => void (openAtLogin.value = isOn)
  async function onSystemMenu(place: Place) {
    await askShell('win-restore').catch(() => {})
    await open(place)
  }
  useBusEvents({ openSettingDialog: onOpen, closeSysSetDialog: close, setOpenAtLogin: onOpenAtLogin })
  onScopeDispose(hearShell({ 'app-system-settings': onSystemMenu }))
  return { isShown, openAtLogin, anchorParams, close }
}
