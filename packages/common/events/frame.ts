import type { Attributes } from '../records'

/** What opens a conversation. Without id and type none is opened. */
export interface GoToMessage {
  id?: string
  type?: string
  /** Scrolls the list to the conversation's row; on unless it says false. */
  stick?: boolean
  status?: string
  opt?: { sessionVersion?: string | number; messageId?: string; appMeta?: Record<string, unknown> }
}

export interface FrameEvents {
  goToMessage: [target: GoToMessage]
  changeLanguages: []
  reloadWebContent: []
  /** The navigation's entry of the page on show was pressed once more. */
  entryPressedAgain: []
  onSpaceChanged: []
  toggleBreakLine: [offline: boolean]
  onDestroyComponent: [routeName: string]
  /** What a hosted page says beside its requests. The screen around it hears it, too. */
  specialListener: [record: Attributes]
  updateRecentUse: []
  onSaveUsedRecord: [applicationId: string]
  onUpdataRecentUsedIdList: [ids: string[]]
  goToFunctionIntroduce: []
  showUserCard: []
  switchLeftNav: [section: 'APPLICATION' | 'CONTACTS']
  refreshIsShowRedPoint: [show: boolean]
  /** Something changed at the service. In a group the sender stands beside the room. */
  cleanLocalData: [push: { from: string | { roster: string }; attributes: Attributes }]
  getGroupInfoByImGroupId: [groupIds: string[]]
  checkUserHasCommonTenant: [memberId: string]
  onkeydown: [event: KeyboardEvent]
  dialogOnKeyDown: [keyCode: number]
  hideDialog: []
  closeMenu: [reason?: unknown]
}
