import { randomUUID } from 'node:crypto'
import type { Database } from 'better-sqlite3'

/** What waits for a second step, by kind. */
export interface TicketData {
  /** A code sent to a phone or an e-mail address. */
  code: { receiver: string; code: string; tries: number }
  /** A QR code on a login page, until somebody confirms it on the phone. */
  qr: { confirmedBy?: number }
  /** A token in a link that signs its bearer in once. */
  link: { member: number }
  /** A token that signs a member in to a page of the service once. */
  visit: { member: number; tenant: string }
  /** A sign-in or a switch of space that waits for the second factor. */
  secondFactor: { member: number; space?: number; code: string; facePassed: boolean }
}

/** Short-lived records that one request leaves for a later one. */
export class Tickets {
  constructor(
    private readonly database: Database,
    private readonly now: () => number,
  ) {}

  issue<Kind extends keyof TicketData>(kind: Kind, data: TicketData[Kind], lifetime = 300_000): string {
    const id = randomUUID()
    this.database.prepare('DELETE FROM ticket WHERE expires < ?').run(this.now())
    this.database
      .prepare('INSERT INTO ticket (id, kind, data, expires) VALUES (?, ?, ?, ?)')
      .run(id, kind, JSON.stringify(data), this.now() + lifetime)
    return id
  }

  find<Kind extends keyof TicketData>(kind: Kind, id: string): TicketData[Kind] | undefined {
    const data = this.database
      .prepare<[string, string, number], string>(
        'SELECT data FROM ticket WHERE id = ? AND kind = ? AND expires >= ?',
      )
      .pluck()
      .get(id, kind, this.now())
    return data === undefined ? undefined : (JSON.parse(data) as TicketData[Kind])
  }

  all<Kind extends keyof TicketData>(kind: Kind): (TicketData[Kind] & { id: string })[] {
    return this.database
      .prepare<[string, number], { id: string; data: string }>(
        'SELECT id, data FROM ticket WHERE kind = ? AND expires >= ? ORDER BY expires',
      )
      .all(kind, this.now())
      .map(({ id, data }) => ({ ...(JSON.parse(data) as TicketData[Kind]), id }))
  }

  change<Kind extends keyof TicketData>(id: string, data: TicketData[Kind]): void {
    this.database.prepare('UPDATE ticket SET data = ? WHERE id = ?').run(JSON.stringify(data), id)
  }

  /** Gives a ticket an id that its user can derive; an earlier one of that id is gone. */
  rename(id: string, name: string): void {
    this.database.prepare('UPDATE OR REPLACE ticket SET id = ? WHERE id = ?').run(name, id)
  }

  /** Finds a ticket and uses it up. */
  take<Kind extends keyof TicketData>(kind: Kind, id: string): TicketData[Kind] | undefined {
    const data = this.find(kind, id)
    if (data) this.database.prepare('DELETE FROM ticket WHERE id = ?').run(id)
    return data
  }
}
