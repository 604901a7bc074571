/*
 * Gathers the product's fixed values into one record for the pages: shared constants, one
 * deployment setting and literals. They are read once, when the module loads, so later changes to
 * a source do not arrive here.
 */
import { appModelId, appName, mainWindowSize } from '#constant/product'
import { deploymentSettings } from './deployment'

/** One record for all pages; the build replaces it. */
export const versionRecord = { version: '8.5.2', buildVersion: '11' }

export const productConstants = {
  appName,
  appModelId,
  appId: '',
  harmonyId: deploymentSettings.harmonyId,
  versionCategory: 'pc_mirrel',
  h5LoginURL: '',
  passwordUrl: '',
  loginWayPwd: 1,
  loginWayMsg: 1,
  loginWayPhone: 1,
  MAIN_WINDOW_WIDTH: mainWindowSize.width,
  MAIN_WINDOW_HEIGHT: mainWindowSize.height,
  windowOpenType: 'systemBrowser',
  disableSystemBrowser: false,
  disableBrowserWorkbench: false,
} as const
