import type { Message, Robot } from '../records'

/** What an urgent message is about, and whom it may reach. */
export interface UrgentTarget {
  /** The receiver, in a single chat. */
  default?: string[]
  messageId: string
  sessionVersion?: number
  entityId: string
  type: 'chat' | 'groupchat'
  urgentPermissOpt?: unknown
}

export interface ChatPanelsEvents {
  showHistoryRecord: [messageId: string]
  showDetailRecord: [messages: Message[]]
  showAtReplyRecord: [messageId: string]
  showRecordHandler: [message: Message, kind: 'normalMsg' | 'atMsg' | 'urgentMsg']
  openDingDialog: [show: boolean, params?: UrgentTarget]
  openRightWebview: [page: { url: string; width?: number | string }]
  openLightApp: [
    app: { openType?: unknown; sourceId?: string; id?: string; param?: unknown; tenantId?: string },
  ]
  openRobot: [request: { robot: Robot; sceneOfVpa?: unknown; replyText?: string }]
  openGroupRobotDetails: [message: Message]
  openRobotMessageDeatil: [markup: string]
  onOpenLocalHtml: [params?: unknown]
  openGroupAnnouncement: []
  onRobotChange: [groupId: string, robotId: string, added: boolean]
  onRobotListChange: [change: { groupId: string; list: Robot[] }]
  onGroupRealMemberChange: [groupIds: string[]]
  assistantListUpdate: [group: { groupId: string }]
  /** A robot that answers mentions was added to the open group. */
  iRobotAdded: []
  /** The page beside the chat has changed the group's applications, or the services that it has booked. */
  refreshGroupApps: []
  refreshServiceCodeList: []
  addGroupMember: []
  removeGroupMember: [event: Event, member: unknown]
  assignmentAdministrator: [memberIds: string[]]
  saveCheckedOwner: [memberId: string]
  onGroupStickCardUpdate: [groupId: string]
  onUpdateStickCard: [change?: unknown]
  onCloseGroupAnnouncement: [closed: boolean, groupId: string]
  onGetCount: [request: { cb: (count: number) => void }]
  onStickCardCountChange: [count: number]
}
