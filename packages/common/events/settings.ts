/**
 * Types settings events; `openSettingDialog` may come without a place or its fields.
 */
export interface SettingsEvents {
  openSettingDialog: [place?: { isAutoAnchor?: boolean; index?: number }]
  closeSysSetDialog: []
  setOpenAtLogin: [on: boolean]
  shortCutChange: []
  'bus:quitAndInstall': []
  'bus:nextIncUpgrade': []
}
