/*
 * Reads accounts from the database and shapes them for clients. Its functions are arrow
 * properties, so they keep `this` when passed on bare, as in `map(accounts.record)`.
 */
import type { Database } from 'better-sqlite3'
import type { Addresses } from './addresses'

export interface Account {
  id: string
  name: string
  photo: string
  description: string
  /** 1: takes typed messages. */
  model: number
}

/** Public accounts and assistants. */
export class Accounts {
  private readonly select

  constructor(
    database: Database,
    private readonly addresses: Addresses,
  ) {
    this.select = database.prepare<[string], Account>(
      'SELECT id, name, photo, description, model FROM account WHERE id = ?',
    )
    // The fixed order lets callers cut the list into pages that neither overlap nor leave gaps
    // while the table stays the same.
    this.all = () =>
      database
        .prepare<[], Account>('SELECT id, name, photo, description, model FROM account ORDER BY id')
        .all()
  }

  all: () => Account[]

  get = (id: string): Account | undefined => this.select.get(id)

  /** The account as clients are told of it. */
  record = ({ id, name, photo, description, model }: Account) => ({
    jid: this.addresses.account(id),
    name,
    photo,
    description,
    messageModel: model,
  })
}
