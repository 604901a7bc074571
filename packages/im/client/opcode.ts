/** A kind of packet: the event that incoming ones raise, and its codes on the wire. */
export interface Opcode {
  readonly KEY: string
  readonly SEND: number
  readonly RECV: number
}

/** Codes from START up to, and without, END. */
export interface Range {
  readonly START: number
  readonly END: number
}

/** Names of the codes, for each direction. Where kinds share a code, the one defined last names it. */
export const OPCODE_MAP = { SEND: new Map<number, string>(), RECV: new Map<number, string>() }

function opcode(KEY: string, SEND: number, RECV = SEND): Opcode {
  OPCODE_MAP.SEND.set(SEND, KEY)
  OPCODE_MAP.RECV.set(RECV, KEY)
  return { KEY, SEND, RECV }
}

export const OPCODE = {
  MESSAGE_RANGE: { START: 0x1000, END: 0x2000 } as Range,
  IQ_RANGE: { START: 0x2000, END: 0x3000 } as Range,
  PRESENCE_RANGE: { START: 0x3000, END: 0x4000 } as Range,

  AUTH: opcode('auth', 0x0001),
  PING: opcode('ping', 0x0002),
  STREAMEND: opcode('streamend', 0x0004),
  RECEIPTS: opcode('receipts', 0x1002),
  USER_MESSAGE: opcode('userMessage', 0x1010),
  INPUT_STATE: opcode('inputState', 0x1015),
  CHATGROUP_MESSAGE: opcode('chatGroupMessage', 0x1030),
  PUBACCOUNT_MESSAGE: opcode('pubaccountMessage', 0x1050),
  SYNC_MESSAGE: opcode('syncMessage', 0x1070),
  NOTIFY_MESSAGE: opcode('notifyMessage', 0x1003),
  MUCONLINEDELIVERPACKET: opcode('MucOnlineDeliverPacket', 0x1110),
  PUBONLINEDELIVERPACKET: opcode('PubOnlineDeliverPacket', 0x1130),
  USERONLINEDELIVERPACKET: opcode('UserOnlineDeliverPacket', 0x1150),
  REMINDSETTINGONLINEDELIVERPACKET: opcode('RemindSettingOnlineDeliverPacket', 0x1160),
  INVITE_USERS: opcode('inviteUsers', 0x1301),
  VCARD: opcode('vcard', 0x2011),
  VCARDS: opcode('vcards', 0x2011, 0x2012),
  IQ_RESULT: opcode('iqResult', 0x2021),
  QUERY_USER: opcode('queryUser', 0x2110, 0x2111),
  QUERY_CHATGROUP: opcode('queryChatGroup', 0x2130, 0x2131),
  QUERY_PUBACCOUNT: opcode('queryPubaccount', 0x2150, 0x2151),
  ROSTER_LIST: opcode('rosterList', 0x2220, 0x2221),
  CHATGROUP_LIST: opcode('chatGroupList', 0x2230, 0x2231),
  CHATGROUP_MEMBER_LIST: opcode('chatGroupMemberList', 0x2240, 0x2241),
  PUBACCOUNT_LIST: opcode('pubaccountList', 0x2250, 0x2251),
  CHATGROUP_INFO: opcode('chatGroupInfo', 0x2330, 0x2331),
  CHATGROUP_SHARED_FILES: opcode('chatGroupSharedFiles', 0x2332, 0x2333),
  UPDATE_ROSTER: opcode('updateRoster', 0x2520),
  CONFIG_CHATGROUP: opcode('chatGroupConfig', 0x2530, 0x2531),
  CREATE_GROUP: opcode('createGroup', 0x2532, 0x2334),
  INVITE_GROUP_MEMBER: opcode('inviteGroupMember', 0x2533, 0x2334),
  MODIFY_GROUP_INFO: opcode('modifyGroupInfo', 0x2534, 0x2334),
  KICK_GROUP_MEMBER: opcode('kickGroupMember', 0x2535, 0x2334),
  DISMISS_GROUP: opcode('dismissgtoup', 0x2538, 0x2335),
  ON_GROUP_TRANSFER: opcode('groupOwnerTransfer', 0x2336),
  TRANSFER_GROUP: opcode('transferGroup', 0x2539),
  EXIT_GROUP: opcode('exitGroup', 0x2536, 0x2335),
  ON_GROUP_UPDATE: opcode('groupUpdate', 0x2334),
  KICKED_GROUP: opcode('kickedByGroup', 0x2335),
  FAVORITED_ROSTERT: opcode('favoritedRoster', 0x2521),
  COLLECT_GROUP: opcode('collectGroup', 0x2537),
  FULL_SYNC_ROSTER: opcode('fullSyncRoster', 0x2720),
  DELTA_SYNC_ROSTER: opcode('deltaSyncRoster', 0x2722),
  FULL_SYNC_CHATGROUP: opcode('fullSyncChatGroup', 0x2730),
  DELTA_SYNC_CHATGROUP: opcode('deltaSyncChatGroup', 0x2732),
  PRESENCE: opcode('presence', 0x3001),
  CHATGROUP: opcode('chatGroup', 0x3301, 0x3302),
  DEL_GROUPMEMBER: opcode('delGroupMember', 0x2640),
  OPERATE_WHITEBOARD: opcode('operateWhiteBoard', 0x2801),
  LISTEN_WHITEBOARD: opcode('listenWhiteBoard', 0x2801, 0x2802),
  UPDATE_WHITEBOARD: opcode('updateWhiteBoard', 0x2805),
  PACKET_ERROR: opcode('packetError', 0x4000),
  STREAM_ERROR: opcode('streamError', 0x4100),
  CREATE_NETMETTING: opcode('createNetMetting', 0x2880),
  NETMEETING_NOTIFY: opcode('NETMeetingNotify', 0x2881),
  NETMEETING_MANAGE: opcode('NETMeetingManage', 0x2882),
  NETMEETING_BILL: opcode('NETMeetingBill', 0x2884),
  SERVICE_USER_MESSAGE: opcode('ServiceUserMessage', 0x1801),
  SERVICE_RECEIPTS: opcode('ServiceReceipts', 0x1802),
}

/** Whether a packet of this kind may wait for a reply: messages, requests and presences. */
export const isCallbackable = (code: number): boolean =>
  code >= OPCODE.MESSAGE_RANGE.START && code < OPCODE.PRESENCE_RANGE.END
