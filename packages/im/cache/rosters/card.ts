import { type Fields, readFields } from '#common/json'
import { logger } from '#common/logger'
import type { StoredContact } from '#im/database'
import { KWIMCache } from '../cache'
import { changeRecord } from '../changes'
import { inSession } from '../session'
import type { RosterUpdate } from '../types'
import type { IMRoster } from './roster'
import { readWorkStatus } from './workStatus'

export type CardOptions = Pick<RosterUpdate, 'force' | 'infoLoaded' | 'updateDB' | 'vcard'>

type WithLaterChanges = (card: RosterUpdate) => RosterUpdate

/** Looks the card up in the local table, and asks the service when there is none or an old one. */
export async function loadCard(
  roster: IMRoster,
  { force, infoLoaded, updateDB, vcard }: CardOptions = {},
): Promise<void> {
  if (roster.isBuiltIn || (roster.hasCard && !force)) {
    if (updateDB) roster.save()
    else infoLoaded?.(roster)
    return
  }
  if (infoLoaded) roster.infoLoadedList.push(infoLoaded)
  roster.needsCard ||= Boolean(force) || roster.id === KWIMCache.chat.getUserID()
  if (roster.querying) return
  roster.querying = true
  const withLaterChanges = KWIMCache.getRosterManager().changes.begin()
  const row = vcard ? undefined : await storedCard(roster.id)
  if (row) readStored(roster, row, withLaterChanges)
  if (roster.needsCard || roster.isExpires() || !(row || roster.isNamed)) return requestCard(roster)
  keepCard(roster, {})
  if (updateDB) roster.save()
  answer(roster)
}

async function storedCard(id: string): Promise<StoredContact | undefined> {
  try {
    return await KWIMCache.database.roster.getRosterInfo(id)
  } catch (err) {
    logger.warn({ message: '读取本地人员信息失败', extra: { id, err } })
  }
}

function readStored(roster: IMRoster, row: StoredContact, withLaterChanges: WithLaterChanges): void {
  changeRecord(roster, () => {
    roster.baseInfo(withLaterChanges(row as RosterUpdate))
    // What has been heard since is newer.
    if (!Object.keys(roster.workStatus).length) roster.workStatus = readWorkStatus(readFields(row.workStatus))
  })
}

function requestCard(roster: IMRoster): void {
  /** Whoever waits is told when the next look-up succeeds. */
  function fail() {
    roster.loadedInfo = roster.querying = false
  }
  const withLaterChanges = KWIMCache.getRosterManager().changes.begin()
  KWIMCache.chat.getBatchVCards({
    id: roster.id,
    success: inSession(card => {
      if (!card) return fail()
      keepCard(roster, withLaterChanges({ ...card, id: roster.id, dateline: KWIMCache.clock.now() }))
      roster.save()
      answer(roster)
    }),
    error: fail,
  })
}

function keepCard(roster: IMRoster, card: Fields): void {
  changeRecord(roster, () => {
    Object.assign(roster, { loadedInfo: true, querying: false, needsCard: false })
    roster.baseInfo(card)
    roster.syncInfo()
  })
}

const answer = (roster: IMRoster) => {
  for (const tell of roster.infoLoadedList.splice(0)) tell(roster)
}
