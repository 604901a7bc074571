import { newestRequest } from '#common/newestRequest'
import { saveUserSettings } from '#common/storedSettings'
import { vuexBridge } from '#common/vuexBridge'
import { isError, serviceApi } from '#http'

/** The member whose setting the service has told, or could not tell. */
let askedFor: string | undefined
let asking: Promise<boolean> | undefined

const currentMember = () => vuexBridge.getLogonUser()?.member_id
const answers = newestRequest(currentMember)
const stored = () => vuexBridge.getLogonUserSettings().isScheduleDialog

async function ask(): Promise<boolean> {
  const isWanted = answers.begin()
  const reply = await serviceApi.notifyCenter.getScheduleSetting()
  if (!isWanted()) return stored() ?? true
  askedFor = currentMember()
  if (isError(reply)) return stored() ?? true
  const isScheduleDialog = Boolean(reply.userSetting?.popWin)
  saveUserSettings({ isScheduleDialog })
  return isScheduleDialog
}

/** Whether reminders of schedules float over the window. The service is asked once; its pushes keep it current. */
export async function getSchedulePopSetting(): Promise<boolean> {
  const known = stored()
  if (known !== undefined && askedFor === currentMember()) return known
  asking ??= ask().finally(() => (asking = undefined))
  return asking
}

/** The user has changed it in his calendar: an answer that is on its way does not know of that. */
export function takeSchedulePopSetting(isScheduleDialog: boolean) {
  answers.drop()
  askedFor = currentMember()
  saveUserSettings({ isScheduleDialog })
}
