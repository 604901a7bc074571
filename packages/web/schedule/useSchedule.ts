import { type Ref, nextTick, ref, watch } from 'vue'
import { useRoute, useRouter } from 'vue-router'
import { attempt } from '#common/attempt'
import { MeetingInviteType } from '#common/constants'
import { $eventbus } from '#common/eventbus'
import { type Fields, fieldsOf, readFields, textOf } from '#common/json'
import { logger } from '#common/logger'
import { pageActions } from '#common/pageActions'
import { isTrustedPage } from '#http'
import { KWIMCache } from '#im/cache'
import { getImageTextPlainText } from '#im/client'
import { isInField, pageQuery, useBusEvents, useTenantStore } from '#web/base'
import { invitedFrom } from '#web/shared/invitedFrom'
import { getSchedulePageUrl, resolveOfflineApp } from '#web/shared/offline-apps/resolveOfflineApp'
import type WebContainer from '#web/shared/web-container/WebContainer.vue'
import { useKeptPage } from '#web/shared/web-container/useKeptPage'

const path = '/main/schedule'

const isFilled = (record: unknown): record is Fields => Object.keys(fieldsOf(record)).length > 0

/** After a reload of the window the address has it as text. */
const isSet = (flag: unknown) => !!flag && flag !== 'false'

/** What a new appointment made of a message says. */
function textOfMessage(message: unknown) {
  if (!message) return
  const data = fieldsOf(fieldsOf(message).data)
  return getImageTextPlainText(data) ?? textOf(data.content)
}

/** What the calendar is to show, by an appointment, a team or the page of one. */
function targetOf({ teamId, extParams, id, date }: Fields): Fields | undefined {
  if (teamId) return { type: 'showTeamDetail', teamId }
  if (extParams) return { type: 'showTeamDetail', data: extParams }
  if (!id) return
  logger.info({ message: '打开日程详情', extra: { id, date } })
  return { type: 'showScheduleDetail', curDate: date || Math.floor(Date.now() / 1000), id }
}

async function newScheduleFor(groupId: string): Promise<Fields> {
  const type = 'BUILD_SCHEDULE'
  const group = groupId ? KWIMCache.getGroupManager().get(groupId) : undefined
  logger.info({ message: '创建日程', extra: { groupId } })
  if (!group) return { type }
  const members = await invitedFrom(group)
  return { type, data: { imGroupId: group.id, gid: group.getGid(), groupName: group.name, members } }
}

/** The calendar is a page of the service; the client hands it what others ask of it, as soon as it listens. */
export function useSchedule(host: Ref<InstanceType<typeof WebContainer> | null>) {
  const route = useRoute()
  const router = useRouter()
  const tenant = useTenantStore()
  const url = ref(getSchedulePageUrl())
  let loadFinish = false
  /** Reloads that do not know their address yet: the page that still shows is about to go. */
  let reloads = 0
  /** Of the requests that wait for the calendar the newest counts. */
  let pendingSchedulePayload: Fields | undefined
  /** What the page was opened for, if the calendar was not there yet. */
  let opened: Fields | undefined

  const post = (payload: Fields) => void host.value?.postMessage(payload)

  /** What opens in the calendar hears the keys, Escape among them. */
  function ask(payload: Fields) {
    post(payload)
    void nextTick(() => isInField() || host.value?.getWebview()?.focus())
  }

  function clearStored() {
    if (isFilled(tenant.scheduleData)) tenant.setScheduleData({})
  }

  function forgetWaiting() {
    pendingSchedulePayload = undefined
    clearStored()
  }

  function deliverSchedulePayload(payload: unknown, clearStore = true) {
    if (!isFilled(payload)) return
    if (!loadFinish || !host.value) {
      pendingSchedulePayload = payload
      return logger.info({ message: '日程 H5 未就绪，缓存待打开的日程数据', extra: { payload } })
    }
    logger.info({ message: '向日程 H5 投递数据', extra: { payload } })
    ask(payload)
    pendingSchedulePayload = undefined
    if (clearStore) clearStored()
  }

  const deliver = (payload?: Fields) => deliverSchedulePayload(payload, false)
  const buildSchedule = (groupId: unknown) =>
    attempt('创建日程', async () => deliver(await newScheduleFor(textOf(groupId))))

  function carryOut({ scheduleParam, isBuildSchedule, isShowCreate, groupId, message }: Fields) {
    if (isSet(isShowCreate)) ask({ type: 'showFullCreate', txt: textOfMessage(message) })
    if (isSet(isBuildSchedule)) return void buildSchedule(groupId)
    const param = readFields(scheduleParam)
    deliver(param.type === 'edit' ? { type: 'EDIT_SCHEDULE', id: param.id } : targetOf(param))
  }

  let isTidying = false
  /** Each request is carried out once, so it leaves the address, which a reload reads again. */
  async function arrive() {
    if (loadFinish && !isTidying) post({ type: 'refreshCalendar' })
    const { scheduleParam, isBuildSchedule, isShowCreate, message, ...rest } = route.query as Fields
    if (!scheduleParam && !isSet(isBuildSchedule) && !isSet(isShowCreate)) return
    const request = { scheduleParam, isBuildSchedule, isShowCreate, message, groupId: rest.groupId }
    if (loadFinish) carryOut(request)
    else {
      opened = request
      if (pendingSchedulePayload) forgetWaiting()
    }
    isTidying = true
    await router.replace({ path, query: pageQuery(rest) })
    await nextTick()
    isTidying = false
  }

  async function switchTargetSchedule(target: Fields) {
    opened = undefined
    await router.replace({ path, query: { url: path } })
    deliver(targetOf(target))
  }

  function onLoad() {
    if (reloads) return
    logger.info({ message: '日程加载完成' })
    loadFinish = true
    const waiting = pendingSchedulePayload ?? tenant.scheduleData
    if (opened) carryOut(opened)
    opened = undefined
    deliverSchedulePayload(waiting)
  }

  async function reload() {
    loadFinish = false
    reloads++
    const { url: address } = await resolveOfflineApp('sorrel-ec-schedule.schedule-fe')
    reloads--
    // the copy on the disk keeps its address
    if (address === url.value) void host.value?.loadURL()
    else url.value = address
  }

  const answers = new Map<unknown, (data: Fields) => void>([
    ['onLoad', onLoad],
    [
      'joinMeeting',
      ({ code }) =>
        void pageActions
          .startVideoMeeting({ inviteType: MeetingInviteType.JOIN_MEETING, meetingCode: textOf(code) })
          .catch(() => {}),
    ],
    ['openGlobalSearch', () => void $eventbus.$emit('focusSearchInput', { tabType: 'schedule' })],
  ])

  useKeptPage(
    'ScheduleDetail',
    current => current === path,
    () => void attempt('处理日程请求', arrive),
  )
  watch(
    () => tenant.scheduleData,
    data => deliverSchedulePayload(data),
  )
  useBusEvents({
    onScheduleStateChange: data => post({ type: 'refreshSchedule', data }),
    switchTargetSchedule: target => void attempt('打开日程', () => switchTargetSchedule(target)),
    reloadSchedule: () => void reload(),
    reloadWebContent: () => void reload(),
    refreshCalendar: () => post({ type: 'refreshCalendar' }),
  })

  return {
    url,
    /** A page from elsewhere may have taken the calendar's place: it joins no meeting. */
    onMessage(record: unknown) {
      if (!isTrustedPage(host.value?.hostedPage.address() ?? '')) return
      const { type, data } = fieldsOf(record)
      answers.get(type)?.(fieldsOf(data))
    },
  }
}
