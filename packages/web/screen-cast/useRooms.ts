import { onScopeDispose, ref } from 'vue'
import { MeetingInviteType, MeetingSource, MeetingType } from '#common/constants'
import { type Fields, fieldsOf, own, readFields, recordsOf, textOf } from '#common/json'
import { lang } from '#common/language'
import { logger } from '#common/logger'
import { pageActions } from '#common/pageActions'
import { askShell } from '#common/shell'
import { ACTION_TYPE, ERROR_MESSAGES, TENCENT_MEETING_ERROR_CODE } from '#constant/meetings'
import { Toast, loadingControl, oneAtATime } from '#web/base'
import { ensureScreenAccess, hasBluetoothAccess } from './screenAccess'
import { showAuthDialog } from './showAuthDialog'

export interface Room {
  rooms_code?: string
  rooms_name?: string
}

interface Surroundings {
  tenantId(): string
  /** The provider's own view takes over. */
  onStarted(): void
  onFailed(warning: string): void
  onLeft(): void
}

const configKey = 'enableNearDiscover'
/** In ms. The provider's program may never say what has come of a cast. */
const patience = 30_000
const unknownFailure = '腾讯会议内部错误，请稍后再试'

const succeeded = (code: unknown) => Number(code) === TENCENT_MEETING_ERROR_CODE.kTMSDKErrorSuccess

/** Casting to the rooms of the meeting provider, and finding those nearby. */
export function useRooms({ tenantId, onStarted, onFailed, onLeft }: Surroundings) {
  /** The company may cast to rooms. */
  const hasTencentMeeting = ref(false)
  const nearDiscoverEnabled = ref(false)
  const nearDiscovering = ref(false)
  const roomsList = ref<Room[]>([])

  const attempt = (failure: string, run: () => Promise<unknown>) =>
    run().catch((error: unknown) => logger.error({ message: failure, extra: { error } }))

  function discover(isOn: boolean) {
    nearDiscovering.value = isOn
    const failure = isOn ? '开始近场发现失败' : '停止近场发现失败'
    return attempt(failure, () => askShell('tencent-discoverNearScreenCastCode', isOn))
  }
  const startNearDiscover = () => discover(true)
  const stopNearDiscover = () => discover(false)

  const checkNearDiscoverEnabled = () =>
    attempt('读取近场发现配置失败', () => askShell('tencent-getUserConfiguration', { config_key: configKey }))

  let newest = 0
  let rights: Promise<unknown> = Promise.resolve()
  /** With each request: another member may have signed in, or the company's rights have changed. */
  async function handleRooms() {
    const turn = ++newest
    const tenant = tenantId()
    const asked = pageActions.isTencentCastSupported(tenant).catch(() => false)
    rights = asked
    const isSupported = await asked
    if (turn !== newest) return
    hasTencentMeeting.value = isSupported
    nearDiscoverEnabled.value = false
    roomsList.value = []
    if (!isSupported) return
    if (await askShell('tencent-isSDKLogin')) await checkNearDiscoverEnabled()
    else await pageActions.preInitTencentSdk({ tenantId: tenant })
  }

  async function handleGetConfiguration(msg: Fields) {
    if (msg.config_key !== configKey || msg.config_value !== true) return
    nearDiscoverEnabled.value = await hasBluetoothAccess()
    if (nearDiscoverEnabled.value) await startNearDiscover()
  }

  async function toggleNearDiscover() {
    roomsList.value = []
    if (!nearDiscoverEnabled.value && !(await hasBluetoothAccess())) {
      showAuthDialog({ onConfirm: () => void askShell('open-privacy-preferences', 'Bluetooth') })
      return
    }
    const config_value = (nearDiscoverEnabled.value = !nearDiscoverEnabled.value)
    const setting = { config_key: configKey, config_json: { config_value } }
    await attempt('设置近场发现配置失败', () => askShell('tencent-setUserConfiguration', setting))
  }

  /** Tells whoever has asked for a cast whether there is one. */
  let answerCast = (_isCasting: boolean) => {}

  function onActionResult({ code, param, msg }: Fields) {
    const type = Number(fieldsOf(param).action_type)
    const answer = readFields(msg)
    if (type === ACTION_TYPE.DiscoverNearScreenCastCode && succeeded(code)) {
      roomsList.value = recordsOf(answer.rooms_list)
      nearDiscovering.value = answer.scan_state === 1
    }
    if (type !== ACTION_TYPE.StartScreenCast) return
    answerCast(succeeded(code))
    if (succeeded(code)) return onStarted()
    logger.error({ message: '腾讯投屏操作失败', extra: { code, description: answer.description } })
    loadingControl.close()
    onFailed(own(ERROR_MESSAGES, code) ?? unknownFailure)
  }

  const answers: Readonly<Record<string, (record: Fields) => unknown>> = {
    OnLogin: checkNearDiscoverEnabled,
    OnLeaveMeeting: onLeft,
    GetUserConfiguration: ({ msg }) => handleGetConfiguration(readFields(msg)),
    SetUserConfiguration: ({ code }) =>
      succeeded(code) && (nearDiscoverEnabled.value ? startNearDiscover() : stopNearDiscover()),
    OnActionResult: onActionResult,
  }

  const [startRoomsCast, isStarting] = oneAtATime(async (roomsCode: string) => {
    const isCasting = new Promise<boolean>(answered => (answerCast = answered))
    const hasBegun = await pageActions.startVideoMeeting({
      openType: MeetingType.TENCENT,
      inviteType: MeetingInviteType.START_CAST_AUTO,
      source: MeetingSource.APPLICATION,
      roomsCode,
      showLoading: false,
    })
    if (hasBegun === false) return false
    const giveUp = setTimeout(() => {
      onFailed(unknownFailure)
      answerCast(false)
    }, patience)
    return isCasting.finally(() => clearTimeout(giveUp))
  })

  onScopeDispose(() => {
    if (nearDiscovering.value) void stopNearDiscover()
  })

  return {
    hasTencentMeeting,
    nearDiscoverEnabled,
    nearDiscovering,
    roomsList,
    handleRooms,
    /** Ends when it is known whether there are rooms. */
    rightsKnown: () => rights,
    toggleNearDiscover,
    startRoomsCast,
    isStarting,
    async shareToRooms({ rooms_code }: Room) {
      if (!rooms_code) return void Toast(lang('无效的会议室'))
      if (await ensureScreenAccess()) await startRoomsCast(rooms_code)
    },
    /** What the meeting provider's program tells, as the main window hands it on. */
    onTencentData(data: unknown) {
      const record = readFields(data)
      logger.info({ message: '腾讯会议回调', extra: { func: record.func, code: record.code } })
      void own(answers, textOf(record.func))?.(record)
    },
  }
}
