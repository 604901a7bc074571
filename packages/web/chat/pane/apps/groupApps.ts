/*
 * Keeps the list of applications for the open group and decides how each one opens. `load` runs at
 * the start, on a change of group or group type, and on two bus events; its answers go both into
 * the module-wide `known` and into this instance's reactive `lists`, from which `apps` picks the
 * open group's entry. Opening goes through `open`, which settles the special cases itself and
 * leaves the rest to `launch`.
 */
import { computed, onScopeDispose, ref, watch } from 'vue'
import { APP_MODULE_TYPE, ServiceCode } from '#common/constants'
import { $eventbus } from '#common/eventbus'
import { fieldsOf, textOf } from '#common/json'
import { lang } from '#common/language'
import { logger } from '#common/logger'
import { pageActions } from '#common/pageActions'
import { reportUsage } from '#common/shell'
import { untilAnswered } from '#http/untilAnswered'
import { offersSummary } from '#common/userSetting'
import { vuexBridge } from '#common/vuexBridge'
import { type GroupApp, getGroupAppList } from '#http/callbacks/groupTools'
import type { Peer } from '#im/cache'
import { IMGroup } from '#im/cache/groups/group'
import { Toast, follow, useBusEvents, useCooperStore, useUserStore } from '#web/base'
import { parseLightAppLink } from '#web/shared/light-app/resources'
import { meetingIn } from '#web/shared/meetingPlace'
import { fillServices } from './appAddress'

export interface GroupAppEntry extends GroupApp {
  tqeId?: string
  i18n?: Record<string, string>
  /** 1 stands in the bar. */
  site?: number
  isSystemApp?: boolean | number
  serviceIconFont?: string
  open_type?: number
  width?: number | string
}

interface Place {
  id: string
  entity?: Peer
  entityType?: number
}

export const digestScene = 'tolva_pc_digest_ai'
const SIDE_BAR = 4

/** By group, as they were listed last: the bar stands with the next visit's first picture. */
const known = new Map<string, GroupAppEntry[]>()

/**
 * A missing id and the text `0` both count as none and get a random one. It is drawn anew with
 * each answer, so it does not identify an application across loads.
 */
const readEntry = (entry: GroupAppEntry): GroupAppEntry => ({
  ...entry,
  tqeId: entry.tqeId === '0' || !entry.tqeId ? crypto.randomUUID() : entry.tqeId,
})

/**
 * A translation that is missing or empty gives way to `appName`.
 */
export const nameOf = ({ i18n, appName = '' }: GroupAppEntry): string =>
  i18n?.[vuexBridge.getLanguage().alias ?? ''] || appName

/** The applications of the open group, and how they open. */
export function useGroupApps(
  place: () => Place,
  openBeside: (page: { url: string; width?: number | string }) => void,
) {
  const settings = useUserStore()
  const group = () => {
    const { entity } = place()
    return entity instanceof IMGroup ? entity : undefined
  }
  // A copy, so a list that arrives for another instance does not change this one; `load` therefore
  // has to write to both maps.
  const lists = ref(new Map(known))
  const apps = computed(() => lists.value.get(place().id) ?? [])
  /** The assistant sums up what was said: between people, in groups, and with claws. Only these have an `entityType`. */
  const hasDigest = computed(
    () => offersSummary(settings.userSetting, 'digestAiOpen') && Boolean(place().entityType),
  )

  let isGone = false
  onScopeDispose(() => (isGone = true))

  function load(): void {
    const asked = group()
    // Other groups are not asked about, so their list stays empty.
    if (!asked?.isCompanyGroup()) return
    const groupId = asked.getGid()
    if (!groupId) return
    const { id } = asked
    const request = {
      groupId,
      // Stores under the id noted when asking, not under the group open now. A late answer thus
      // lands with its own group and shows on the next visit.
      success({ groupAppList }: { groupAppList?: GroupApp[] | null }) {
        const entries = (groupAppList ?? []) as GroupAppEntry[]
        // `site` may come as a number or as text, hence the conversion; an entry without one
        // becomes NaN and drops out.
        const list = entries.filter(({ site }) => Number(site) === 1).map(readEntry)
        known.set(id, list)
        lists.value.set(id, list)
      },
    }
    // Turns false once the scope is disposed or another group is open, so nobody needs to go on
    // asking for this one.
    const isWanted = () => !isGone && place().id === id
    untilAnswered(getGroupAppList, request, { event: `groupApps${id}`, isWanted })
  }

  function launch(entry: GroupAppEntry, asked: IMGroup): Promise<void> {
    const { serviceCode, tqeId = '', appType, icon = '', isSystemApp } = entry
    // `pcOpenType` wins whenever it is set, even when it is 0; `open_type` counts only if the
    // other is null or undefined.
    const openType = Number(entry.pcOpenType ?? entry.open_type)
    const spaceId = asked.getSpaceId()
    const common = {
      moduleType: APP_MODULE_TYPE.GROUP_APP,
      serviceCode: serviceCode || '',
      spaceId,
      tenantId: asked.space?.tenantId || asked.ytenantId,
      gid: asked.getGid(),
      imGroupId: asked.id,
      teamName: asked.name,
      timesp: Date.now(),
    }
    const ofGroup = {
      openType,
      isObtainedAppDetail: !isSystemApp,
      groupAppBusinessId: asked.businessId || '',
      groupAppLabelId: asked.groupLabelId || '',
    }
    const address = entry.openUrl ?? ''
    // The address comes back through a callback and is shown beside the chat. Placeholders are
    // filled only on this path; below, the address is passed on as it is.
    if (openType === SIDE_BAR) {
      const services = useCooperStore().getCooperInfo(asked.id)?.groupServiceList
      return pageActions.launchApp({
        ...common,
        url: fillServices(address, services),
        appParams: ofGroup,
        onSideBarOpen(url) {
          // beside another chat it would still be this group's
          if (place().id === asked.id) openBeside({ url, width: entry.width })
        },
      })
    }
    // With an empty service code the `tqeId` stands in, which `readEntry` has filled for each
    // listed entry.
    const appId = serviceCode || tqeId
    const app = {
      name: nameOf(entry),
      id: appId,
      serviceCode,
      home: address,
      logo: icon,
      appType,
      pcOpenType: entry.pcOpenType,
      pcUrl: address,
    }
    const appParams = { ...ofGroup, app, language: vuexBridge.getLanguage() }
    return pageActions.launchApp({ ...common, url: address, appId, appParams })
  }

  // The order decides. A light app link goes first and returns before the usage is reported;
  // meetings and casts follow and work without a group object. Only the ordinary launch needs one,
  // and without it nothing opens.
  async function open(entry: GroupAppEntry): Promise<void> {
    const here = place()
    const asked = group()
    const lightApp = parseLightAppLink(entry, { entity: asked })
    if (lightApp) return void $eventbus.$emit('openLightApp', lightApp)
    const code = entry.serviceCode || entry.tqeId || ''
    reportUsage({ servicecode: code, servicename: nameOf(entry), dtxt: `open_group_app_${code}` })
    if (entry.serviceCode === ServiceCode.VIDEO_MEETING) {
      await pageActions.startVideoMeeting(meetingIn({ ...here, type: 'groupchat' }))
      return
    }
    if (entry.serviceCode === ServiceCode.CAST) return pageActions.startBjCast({})
    if (asked) await launch(entry, asked)
  }
  /** What failed has been logged and shown. */
  const openApp = (entry: GroupAppEntry) => void open(entry).catch(() => {})

  // The type is watched beside the id because `load` gives up for a group that is not a company's.
  // If that changes while the group stays open, the list is asked for then.
  watch([() => place().id, () => follow(group())?.groupType], load, { immediate: true })
  useBusEvents({ iRobotAdded: load, refreshGroupApps: load })

  return {
    apps,
    hasDigest,
    openApp,
    /** For a command of the composer. */
    openPreGroupApp(command: { serviceCode?: string }) {
      // The code has to be non-empty as well as equal, or a command without one would match the
      // first entry that has none either.
      const entry = apps.value.find(({ serviceCode }) => serviceCode && serviceCode === command.serviceCode)
      if (entry) return openApp(entry)
      Toast(lang('当前群内隐藏或删除了该群应用，无法打开'))
      logger.error({ message: '快捷指令群应用未找到', extra: { command, list: apps.value } })
    },
    /** One that the conversation was opened for. */
    openAtOnce(meta?: object) {
      // This entry comes from the caller and need not be in the list, so it opens even before the
      // list has arrived. Without `isAutoOpen` nothing happens.
      const entry = fieldsOf(meta)
      if (entry.isAutoOpen) openApp({ ...entry, serviceCode: textOf(entry.serviceCode) })
    },
  }
}
