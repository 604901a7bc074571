/*
 * Reads the table of initiated categories, which has the same two levels as the to-do menu but no
 * view and no counts of open items. Entries are grouped by code and source, and
 * `getInitiateCateByCode` leads from one entry back to the single categories behind it.
 */
import type { Row } from '#constant/dbSchema'
import { categoryReader, firstLevel, ofEntry, visible } from '../categoryTable'
import type { DatabaseTools } from '../host'
import { isOneOf } from '../statements'

type StoredCategory = Row<'initiateCategory'> & { id: string; cid: string; pcid: string }
type Group = StoredCategory & { num: number }
type MenuEntry = Pick<
  Group,
  'id' | 'defName' | 'sortNum' | 'i18n' | 'cid' | 'pcid' | 'num' | 'code' | 'source'
>

/** The categories of what the user himself initiated. `insertTodoCate` stores them. */
export function initiatedCategories({ dbClient }: DatabaseTools) {
  const select = categoryReader<StoredCategory>(dbClient, 'initiateCategory')
  return {
    getInitiateCate1st: () =>
      select<MenuEntry>([visible, firstLevel], {
        columns: 'id, defName, sortNum, i18n, cid, pcid, count(*) AS num, code, source',
        groupBy: 'code, source',
      }),
    // Unlike the first level, this does not ask for `visible`, so a child stored without that flag
    // is found too.
    getInitiateCate2end: ({ pcid }: { pcid: readonly (string | number)[] }) =>
      select<Group>([isOneOf('pcid', 'pcid', pcid)], {
        columns: '*, count(*) AS num',
        groupBy: 'code, source',
      }),
    getInitiateCateByCode: ({ code, source }: { code: string; source: string }) =>
      select([ofEntry(code, source)]),
  }
}
