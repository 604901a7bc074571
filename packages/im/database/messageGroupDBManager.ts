import type { RunResult } from '#constant/channels/database'
import type { Row } from '#constant/dbSchema'
import type { DatabaseTools } from './host'
import { type Outcome, report } from './outcome'

export type StoredMessageGroup = Row<'messageGroupCategory'> & { id: string }

/** Categories that group conversations. */
export const messageGroupDBManager = ({ dbClient }: DatabaseTools) => ({
  getAll: () => dbClient.all<StoredMessageGroup>('SELECT * FROM messageGroupCategory ORDER BY sort'),

  deleteAll: (outcome: Outcome<RunResult> = {}) =>
    report(() => dbClient.execDelete('DELETE FROM messageGroupCategory'), outcome),
})
