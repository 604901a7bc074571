import { OPCODE } from '../opcode'
import { imService } from '../requests/imService'
import { operation } from '../requests/operation'
import type { KWIMChat } from '../types'
import { groupAnnouncements } from './announcements'
import { groupList } from './groupList'
import { groupMembers } from './members'
import { groupMembership } from './membership'
import { type WireGroup, groupRecords } from './records'
import { sharedFiles } from './sharedFiles'
import { groupSwitches } from './switches'

export type { GroupList } from './groupList'
export type { GroupMember, GroupRecord, GroupTransfer } from './records'
export type { SharedFile, SharedFiles } from './sharedFiles'

const ignore = () => {}

export function createGroupManager(chat: KWIMChat) {
  const records = groupRecords(chat.getJIDUtil())
  const { idOf, normalizeGroup, normalizeTransfer } = records
  const { http, im, withToken } = imService(chat)

  chat.setBackhander({
    monitor: {
      groupMonitor() {
        const connection = chat.getConnection()
        connection.registerHandler<WireGroup>(OPCODE.ON_GROUP_UPDATE.KEY, group =>
          chat.onGroupUpdate({ ...normalizeGroup(group), announcement: null }),
        )
        connection.registerHandler<WireGroup>(OPCODE.ON_GROUP_TRANSFER.KEY, transfer =>
          chat.onTransferGroupOwner(normalizeTransfer(transfer)),
        )
        connection.registerHandler<{ id: string; from: string; to: string }>(
          OPCODE.KICKED_GROUP.KEY,
          ({ id, from, to }) => chat.onKickedOutGroup({ id, from: idOf(from), to: idOf(to) }),
        )
      },
    },
    initCallback: {
      group({ onGroupUpdate = ignore, onTransferGroupOwner = ignore, onKickedOutGroup = ignore }) {
        Object.assign(chat, { onGroupUpdate, onTransferGroupOwner, onKickedOutGroup })
      },
    },
  })

  return {
    ...groupList(chat, records),
    ...groupMembers(chat, records),
    ...groupMembership(chat, records),
    ...groupAnnouncements(chat, records),
    ...groupSwitches(chat),
    ...sharedFiles(chat, records),
    /** What stands behind the code by which others join a group. */
    getQRCodeCode: operation(
      ({ mucid, userid }: { mucid: string; userid?: string }) =>
        mucid && http.get<Record<string, unknown>>(im`qrcode/group`, withToken({ userid, mucid })),
    ),
  }
}

export type GroupManager = ReturnType<typeof createGroupManager>
