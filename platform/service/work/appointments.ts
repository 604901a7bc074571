import type { Database } from 'better-sqlite3'
import { ownTenant } from '../company/tenantOf'

export const appointmentTables = `
CREATE TABLE IF NOT EXISTS appointment (
  id INTEGER PRIMARY KEY AUTOINCREMENT,
  creator INTEGER NOT NULL,
  title TEXT NOT NULL,
  place TEXT NOT NULL,
  notes TEXT NOT NULL,
  startTime INTEGER NOT NULL,
  endTime INTEGER NOT NULL,
  allDay INTEGER NOT NULL,
  weekly INTEGER NOT NULL,
  meetingCode TEXT NOT NULL,
  members TEXT NOT NULL,
  tenant TEXT NOT NULL,
  groupId INTEGER NOT NULL,
  reminder INTEGER NOT NULL DEFAULT 15,
  series INTEGER NOT NULL DEFAULT 0
);
CREATE TABLE IF NOT EXISTS cancelledTime (
  appointment INTEGER NOT NULL,
  startTime INTEGER NOT NULL,
  PRIMARY KEY (appointment, startTime)
);
`

export interface Appointment {
  id: string
  creator: number
  title: string
  place: string
  notes: string
  /** Epoch seconds. */
  startTime: number
  endTime: number
  allDay: boolean
  weekly: boolean
  /** Of the video meeting in which it is held; '' without one. */
  meetingCode: string
  /** Who is invited, the creator not among them. */
  members: number[]
  /** The company in which it was arranged. */
  tenant: string
  /** The number of the group in whose calendar it was made; 0 without one. */
  groupId: number
  /** How many minutes before its time people are reminded; -1: never. */
  reminder: number
  /** The number of the weekly one of which it was a date, until that was changed alone; 0 without one. */
  series: number
}

export type NewAppointment = Pick<Appointment, 'creator' | 'title' | 'startTime' | 'endTime'> &
  Partial<Appointment>

type Row = Omit<Appointment, 'id' | 'allDay' | 'weekly' | 'members'> & {
  id: number
  allDay: number
  weekly: number
  members: string
}

const read = (row: Row): Appointment => ({
  ...row,
  id: String(row.id),
  allDay: row.allDay === 1,
  weekly: row.weekly === 1,
  members: JSON.parse(row.members) as number[],
})

const day = 86_400

/** As calendars list them. */
const byTime = (one: Appointment, other: Appointment): number =>
  one.startTime - other.startTime || Number(one.id) - Number(other.id)

/** The same time of day some weeks later, whatever the clocks have done meanwhile. */
function weeksLater(seconds: number, weeks: number): number {
  const date = new Date(seconds * 1000)
  return date.setDate(date.getDate() + 7 * weeks) / 1000
}

/** How many weeks after its first time a weekly one stands at another. */
const weeksUntil = ({ startTime, weekly }: Appointment, time: number) =>
  weekly ? Math.max(0, Math.round((time - startTime) / (7 * day))) : 0

/** As it stands at the time that lies next to the given one. */
export function occurrence(appointment: Appointment, time: number): Appointment {
  const weeks = weeksUntil(appointment, time)
  const [startTime, endTime] = [appointment.startTime, appointment.endTime].map(one => weeksLater(one, weeks))
  return { ...appointment, startTime: startTime!, endTime: endTime! }
}

/** The times of an appointment between two others. A weekly one has gone on since its first. */
function timesOf(appointment: Appointment, from: number, to: number): Appointment[] {
  const { startTime, endTime, weekly } = appointment
  const first = weekly ? Math.max(0, Math.floor((from - endTime) / (7 * day))) : 0
  const last = weekly ? Math.ceil((to - startTime) / (7 * day)) : 0
  return Array.from({ length: Math.max(0, last - first + 1) }, (_, index) => ({
    ...appointment,
    startTime: weeksLater(startTime, first + index),
    endTime: weeksLater(endTime, first + index),
  })).filter(found => found.startTime < to && found.endTime > from)
}

/** What people have arranged with each other. */
export class Appointments {
  constructor(private readonly database: Database) {}

  get(id: string): Appointment | undefined {
    const row = this.database.prepare<[string], Row>('SELECT * FROM appointment WHERE id = ?').get(id)
    return row && read(row)
  }

  /** Those in which a member takes part, in the order of time. */
  between(member: number, from: number, to: number): Appointment[] {
    return this.database
      .prepare<[number, number], Row>(
        `SELECT * FROM appointment
         WHERE creator = ? OR EXISTS (SELECT 1 FROM json_each(members) WHERE value = ?)`,
      )
      .all(member, member)
      .flatMap(row => this.occurrences(row, from, to))
      .sort(byTime)
  }

  /** Those made in the calendar of a group. */
  ofGroup(groupId: number, from: number, to: number): Appointment[] {
    return this.database
      .prepare<[number], Row>('SELECT * FROM appointment WHERE groupId = ?')
      .all(groupId)
      .flatMap(row => this.occurrences(row, from, to))
      .sort(byTime)
  }

  /** The one whose video meeting has that number. */
  heldIn(meetingCode: string): Appointment | undefined {
    const row = this.database
      .prepare<[string], Row>('SELECT * FROM appointment WHERE meetingCode = ?')
      .get(meetingCode)
    return row && read(row)
  }

  /** Those of everybody that are held in one of these places. */
  at(places: string[], from: number, to: number): Appointment[] {
    return this.database
      .prepare<[string], Row>('SELECT * FROM appointment WHERE place IN (SELECT value FROM json_each(?))')
      .all(JSON.stringify(places))
      .flatMap(row => this.occurrences(row, from, to))
  }

  /** The dates of a weekly one that were changed alone, and have not become weekly themselves. */
  changedDatesOf(id: string): Appointment[] {
    return this.database
      .prepare<[string], Row>('SELECT * FROM appointment WHERE series = ? AND weekly = 0')
      .all(id)
      .map(read)
  }

  /** Without the times at which a weekly one does not take place. */
  private occurrences(row: Row, from: number, to: number): Appointment[] {
    const cancelled = this.cancelledTimes(String(row.id))
    return timesOf(read(row), from, to).filter(({ startTime }) => !cancelled.includes(startTime))
  }

  private cancelledTimes = (id: string): number[] =>
    this.database
      .prepare<[string], number>('SELECT startTime FROM cancelledTime WHERE appointment = ?')
      .pluck()
      .all(id)

  /** Tells whether it was still to take place then. */
  cancelOnce = (id: string, startTime: number): boolean =>
    this.database.prepare('INSERT OR IGNORE INTO cancelledTime VALUES (?, ?)').run(id, startTime).changes > 0

  /**
   * The new times are those of one date, next to `shown`. All others of a weekly one move along, and those at which it
   * does not take place.
   */
  change(known: Appointment, changed: Appointment, shown: number): Appointment {
    const weeks = changed.weekly ? weeksUntil(known, shown) : 0
    const [startTime, endTime] = [changed.startTime, changed.endTime].map(time => weeksLater(time, -weeks))
    const cancelled = this.cancelledTimes(known.id)
    this.database.prepare('DELETE FROM cancelledTime WHERE appointment = ?').run(known.id)
    if (changed.weekly)
      for (const time of cancelled) this.cancelOnce(known.id, weeksLater(startTime!, weeksUntil(known, time)))
    return this.store({ ...changed, startTime: startTime!, endTime: endTime! })
  }

  /** A new one, or what takes the place of the one with that id. */
  store(given: NewAppointment): Appointment {
    const appointment: Omit<Appointment, 'id'> & { id?: string } = {
      place: '',
      notes: '',
      allDay: false,
      weekly: false,
      meetingCode: '',
      members: [],
      tenant: ownTenant,
      groupId: 0,
      reminder: 15,
      series: 0,
      ...given,
    }
    const { id = null, allDay, weekly, members } = appointment
    const { lastInsertRowid } = this.database
      .prepare(
        `INSERT OR REPLACE INTO appointment
          (id, creator, title, place, notes, startTime, endTime, allDay, weekly, meetingCode, members, tenant,
          groupId, reminder, series)
         VALUES (@id, @creator, @title, @place, @notes,
         @startTime, @endTime, @allDay, @weekly, @meetingCode, @members, @tenant, @groupId, @reminder, @series)`,
      )
      .run({
        ...appointment,
        id,
        allDay: Number(allDay),
        weekly: Number(weekly),
        members: JSON.stringify(members),
      })
    return { ...appointment, id: String(lastInsertRowid) }
  }

  remove = (id: string): void => void this.database.prepare('DELETE FROM appointment WHERE id = ?').run(id)
}
