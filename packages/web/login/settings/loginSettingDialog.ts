import { notBuilt } from '#common/notBuilt'

/** Where the client connects and how, before anybody signs in. */
export const loginSettingDialog = {
  show: () => void notBuilt('loginSettingDialog').catch(() => {}),
  close() {},
}
