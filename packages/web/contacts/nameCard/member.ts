import { reactive } from 'vue'
import { textOf } from '#common/json'
import type {
  DigitalStaffInfo,
  InformationRow,
  MemberInfo,
  MemberTenant,
  StaffInfo,
} from '#http/contactRecords'

/** Whom a card is about; one of the ids is enough. */
export interface Person {
  id: string
  vltUserId: string
  /** Not 0 for an agent that the user may not talk to. */
  unauthorized: number
  /** In whose list this one was chosen. */
  parent?: ListOwner
}

/** Somebody whose subordinates or sub-agents are listed. */
export interface ListOwner {
  member_id: string
  vltUserId: string
  tenantId: string
  /** Agents alone. */
  digitalCode?: string
  preUnauthorized: number
  isAgent: boolean
}

/** The person in one of the tenants that they belong to. */
export interface Place extends Person {
  spaceList: MemberTenant[]
  qzId: string
  qzName: string
  tenantId: string
}

/** What the service says of somebody there. What is done to them changes this record, whoever the card shows by then. */
export interface Member extends Place {
  userInfo: Partial<StaffInfo>
  digitalStaffInfo?: DigitalStaffInfo
  isEspecialFollow: boolean
  haveContactsAuthority: boolean
  showSchedule: boolean
}

const agentRows: [field: keyof DigitalStaffInfo, title: string][] = [
  ['name', '姓名'],
  ['description', '简介'],
  ['labelName', '领域'],
  ['deptName', '部门'],
  ['adminName', '联系人'],
  ['digitalChildListSize', '含子智能体'],
]

/** An agent's card has rows of its own. */
export const getDigitalStaffInfoList = (agent: DigitalStaffInfo): InformationRow[] =>
  agentRows
    .filter(([field]) => Number(agent[field] ?? 0) !== 0)
    .map(([field, title]) => ({ name: `custom_${field}`, title, value: agent[field] }))

export function memberOf(place: Place, reply: MemberInfo | undefined): Member {
  const { staffInfo, digitalStaffInfo, isEspecialFollow, haveContactsAuthority, showSchedule } = reply ?? {}
  const agent = Object.keys(digitalStaffInfo ?? {}).length ? digitalStaffInfo : undefined
  return reactive({
    ...place,
    id: textOf(staffInfo?.memberId) || place.id,
    vltUserId: place.vltUserId || textOf(staffInfo?.vltUserId),
    userInfo: { ...staffInfo, ...(agent && { information: getDigitalStaffInfoList(agent) }) },
    digitalStaffInfo: agent,
    isEspecialFollow: Boolean(isEspecialFollow),
    haveContactsAuthority: Boolean(haveContactsAuthority ?? true),
    showSchedule: Boolean(showSchedule),
  })
}

/** 1 and 2 are agents. */
export const isAgentMember = ({ userInfo, digitalStaffInfo }: Member) =>
  Boolean(digitalStaffInfo) || [1, 2].includes(Number(userInfo.isDigitalStaff))
