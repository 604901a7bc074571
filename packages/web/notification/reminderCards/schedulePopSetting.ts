import { saveUserSettings } from '#common/storedSettings'
import { vuexBridge } from '#common/vuexBridge'
import { isError, serviceApi } from '#http'

/** The member whose setting the service has told, or could not tell. */
let askedFor: string | undefined
let asking: Promise<boolean> | undefined

const stored = () => vuexBridge.getLogonUserSettings().isScheduleDialog

async function ask(): Promise<boolean> {
  const member = vuexBridge.getLogonUser()?.member_id
  const reply = await serviceApi.notifyCenter.getScheduleSetting()
  // somebody else may have signed in meanwhile
  if (member !== vuexBridge.getLogonUser()?.member_id) return stored() ?? true
  askedFor = member
  if (isError(reply)) return stored() ?? true
  const isScheduleDialog = Boolean(reply.userSetting?.popWin)
  saveUserSettings({ isScheduleDialog })
  return isScheduleDialog
}

/** Whether reminders of schedules float over the window. The service is asked once; its pushes keep it current. */
export async function getSchedulePopSetting(): Promise<boolean> {
  const known = stored()
  if (known !== undefined && askedFor === vuexBridge.getLogonUser()?.member_id) return known
  asking ??= ask().finally(() => (asking = undefined))
  return asking
}
