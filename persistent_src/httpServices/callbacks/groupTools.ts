/*
 * Reads what surrounds a group chat: its applications, its robots and assistants, and the ids of
 * all super groups. The first three are single requests whose replies go to the callbacks through
 * `answer` as they are. `getAllSuperGroupIds` takes no callbacks: it asks for page after page,
 * lets `idsOf` read each, and resolves with the ids gathered.
 */
import { appConfig } from '#common/appConfig'
import { getVersions } from '#common/environment'
import { fieldsOf } from '#common/json'
import { vuexBridge } from '#common/vuexBridge'
import { call } from '../call'
import { type Id, filled } from '../requestParts'
import { isError } from '../serviceError'
import { type Callbacks, answer, asItIs } from './answer'
import { type Session, sessionQuery } from './groupReference'

/** An application in the bar above a group's chat. */
export interface GroupApp {
  serviceCode: string
  appName?: string
  icon?: string
  iconMini?: string
  openUrl?: string
  pcOpenType?: number
  [field: string]: unknown
}

/**
 * The token is that of the logged-on user and not the caller's; with nobody logged on it is
 * undefined.
 */
export const getGroupAppList = ({
  groupId,
  ...options
}: { groupId: Id } & Callbacks<{ groupAppList?: GroupApp[] | null }>) =>
  answer(
    call.get<{ groupAppList?: GroupApp[] | null }>('/sorrel-ec-link/group/pc/appList', {
      groupId,
      vercode: getVersions().version || appConfig.version,
      access_token: vuexBridge.getLogonUser()?.token,
    }),
    options,
    asItIs,
  )

export interface GroupRobots {
  digitalUserInfoList?:
    | {
        memberId: Id
        digitalId: string
        assistantType?: number | string
        deactivate?: boolean | number
      }[]
    | null
  callbackUrl?: string
  robotInfoVO?: {
    addedRobotInfoList?: Record<string, unknown>[]
    canAddedRobotInfoList?: Record<string, unknown>[]
  }
}

const AI_ROBOT = 3
/**
 * The conversion accepts 3 and "3" alike; a missing type becomes NaN and gives false.
 */
export const isAiRobot = ({ robotType }: { robotType?: unknown }): boolean => Number(robotType) === AI_ROBOT

/** The assistants and robots of a group, and those that could be added. */
export const getGroupDigital = ({
  accessToken,
  sign,
  gid,
  ...callbacks
}: {
  accessToken?: string
  sign?: string
  gid: Id
  groupType?: number | string
  qzId?: Id
} & Callbacks<GroupRobots>) =>
  answer(
    call.get<GroupRobots>('/sorrel-ec-link/group/pc/getDigital', filled({ groupId: gid, sign, accessToken })),
    callbacks,
    asItIs,
  )

/** An assistant that every member of the tenant has. */
interface TenantAssistant {
  memberId: string
  [field: string]: unknown
}

export const getDigitalInfoList = ({
  tenantId,
  ...options
}: Session & { tenantId?: string } & Callbacks<{ superDigitalList?: TenantAssistant[] }>) =>
  answer(
    call.get<{ superDigitalList?: TenantAssistant[] }>('/sorrel-ec-link/group/pc/getDigitalInfoList', {
      ...filled({ ytenantId: tenantId }),
      ...sessionQuery(options),
    }),
    options,
    asItIs,
  )

const pageSize = 200
/**
 * Bounds the loop even if every page comes full: 15 pages of 200 make 3000 entries at the most.
 */
const mostPages = 15

/** The page's groups, as ids or as records that name them. */
function idsOf(reply: unknown): string[] {
  const list = Array.isArray(reply) ? reply : fieldsOf(reply).groupList
  if (!Array.isArray(list)) return []
  // A record gives its `imGroupId` and a bare id stands for itself, both as text: a record with 12
  // yields "12".
  return list.map(entry => String(fieldsOf(entry).imGroupId ?? entry))
}

/** Page by page, as far as the service answers. */
export async function getAllSuperGroupIds(): Promise<string[]> {
  // A group that turns up on two pages is kept once, at its first place.
  const ids = new Set<string>()
  for (let pageNum = 1; pageNum <= mostPages; pageNum++) {
    const reply = await call.get('/sorrel-ec-link/group/pc/getSuperList', { pageNum, pageSize })
    // A failed page counts as empty and so ends the loop; the ids gathered before it are still
    // returned, and the caller is not told.
    const page = isError(reply) ? [] : idsOf(reply)
    for (const id of page) ids.add(id)
    // The page's own length is compared, not the growth of the set, so repeated ids do not end the
    // loop early. 137 entries end it; exactly 200 lead to one more request, within the page limit.
    if (page.length < pageSize) break
  }
  return [...ids]
}
