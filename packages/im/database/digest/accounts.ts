/*
 * Keeps public accounts in the `pubaccount` table. Single reads and all writes go through
 * `batchedRows`, which joins those of one moment, while assistants are looked up as a list. The
 * column is called `groups` and the record's field `group`, so the name is changed on the way in
 * and back on a read by id.
 */
import { isTenantAssistant } from '#common/ids'
import { batchedRows } from '../batchedRows'
import type { DatabaseTools } from '../host'
import { report } from '../outcome'
import { selectByIds } from '../selectByIds'
import { listOf, numberOf } from '../values'
import type { PubaccountRecord, StoredPubaccount } from './records'

/** Public accounts and assistants. */
export function accounts(tools: DatabaseTools) {
  const { read, write, hurry } = batchedRows<Omit<StoredPubaccount, 'group'>>('pubaccount', tools)
  return {
    insertPubaccount(given: PubaccountRecord | readonly PubaccountRecord[]) {
      // Returns before the rows are stored; a failure is logged and does not reach the caller.
      if (given) write(listOf(given).map(toPubaccountRow))
    },

    /** An empty record for an account that is not stored. */
    async getPubaccountById({ id }: { id: string }): Promise<Partial<StoredPubaccount>> {
      const row = await read(id)
      return row ? { ...row, group: row.groups || '' } : {}
    },

    hurryPubaccounts: hurry,

    /** The assistants among these accounts. */
    async getSecretaryList(ids: readonly string[]) {
      // Missing ids count as none.
      const assistants = (ids ?? []).filter(isTenantAssistant)
      const find = () => selectByIds<StoredPubaccount>(tools.dbClient, 'pubaccount', assistants)
      return (await report(find, {}, { message: 'Sekretta本地查询失败' })) ?? []
    },
  }
}

/**
 * A menu is stored as JSON text, and as '' when there is none.
 */
const toPubaccountRow = (account: PubaccountRecord) => ({
  id: account.id,
  jid: account.jid,
  name: account.name,
  description: account.name,
  type: account.type,
  groups: account.group,
  messageModel: account.messageModel,
  noRemind: numberOf(account.noRemind),
  photo: account.photo || '',
  ts: account.ts,
  menu: account.menu ? JSON.stringify(account.menu) : '',
})
