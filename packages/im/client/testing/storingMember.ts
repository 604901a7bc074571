import { fastClock } from '#common/testing/fastClock'
import { plainHttp } from '#http/plainHttp'
import { openDatabase } from '#im/database/testing/openDatabase'
import type { Service } from '#service'
import type { IMOptions } from '../types'
import { createMember } from './member'

export interface StoredRow {
  id: string
  type: string
  oppositeId: string
  sender: string
  content: string
  matchText: string
  sessionVersion: number
  isLargeText: number
  largeTextContent: string
}

const columns =
  'id, type, oppositeId, sender, content, matchText, sessionVersion, isLargeText, largeTextContent'

/** A member at the local service with a database of his own. Time is real, but `speed` times as fast. */
export function createStoringMember(service: Service, id: number, hooks: IMOptions = {}, speed = 20) {
  const database = openDatabase({
    getUserID: () => String(id),
    getFileUrl: path => member.chat.getFileUrl(path),
    http: plainHttp,
  })
  const { DBManager } = database
  const { message } = DBManager
  const member = createMember(service, id, hooks, {
    clock: fastClock(speed),
    insertMessage: (...stored) => message.insertMessage(...stored),
    insertOrUpdateMsg: (...stored) => message.insertOrUpdateMsg(...stored),
  })
  return {
    ...member,
    DBManager,
    rows: database.rows,
    /** The stored messages of a conversation, in their order. */
    messagesWith: (peer: string) =>
      database.rows(
        `SELECT ${columns} FROM newMessage WHERE oppositeId = ? ORDER BY sessionVersion`,
        peer,
      ) as StoredRow[],
    leave() {
      member.chat.logout()
      database.close()
    },
  }
}

export type StoringMember = ReturnType<typeof createStoringMember>
