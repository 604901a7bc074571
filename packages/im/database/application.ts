/*
 * Stores, changes, deletes and reads the rows of the `applications` table. Inserts and updates
 * both pass their records through `toAppRow`, which fills in the user's fields from whoever is
 * signed in at the moment of the call, so an update finds the rows that an insert wrote for the
 * same user. Queries are bound to the user's tenant unless a condition names another. Statements
 * go out through `dbClient` or `manager`, mostly inside `report`, which is given the callbacks or
 * the message for a failure.
 */
import { logger } from '#common/logger'
import type { Row } from '#constant/dbSchema'
import type { DatabaseTools } from './host'
import { report } from './outcome'
import { type Statement, allOf, contains, isColumn } from './statements'
import { isGiven, listOf, numberOf, rowOf, columnText } from './values'

/** An application of the application centre. What it lacks of the user is taken from who is signed in. */
export interface AppRecord {
  serviceCode?: string
  tenantId?: string
  qzId?: string
  vltUserId?: string
  memberId?: string
  /** 1: one of the user's common applications. */
  isCommon?: number | boolean
  categoryId?: string
  tqeId?: string | number
  url?: string
  serviceIcon?: string
  serviceType?: number
  serviceName?: string
  /** Names by language. */
  serviceNameMultiLangText?: unknown
  /** Milliseconds since 1970; common applications stand in this order. */
  localTimestamp?: number | string
}

export type StoredApp = Row<'applications'> & { primaryKeyId: string }

interface AppQuery {
  /** Column → its value. A text between two percent signs is looked for anywhere in the column. */
  conditions?: Readonly<Record<string, string | number | null | undefined>>
  fields?: readonly string[]
  orderBy?: string
  orderDir?: string
}

/**
 * Column names cannot be bound as values and enter the SQL as text, so names from a query have to
 * pass here first.
 */
const isAppColumn = (name: string) => isColumn('applications', name)

/** Application entries of the user. */
export function application({ dbClient, manager, clock, getLogonUser }: DatabaseTools) {
  // The key comes from the signed-in user even when the record names another tenant, so one user
  // has one row for each serviceCode. `rowOf` is spread first for the fields below to override it.
  // An `isCommon` other than 0 outweighs the record's own. Because of `||`, an empty tenantId or a
  // time of 0 counts as absent and is replaced.
  function toAppRow(app: AppRecord, isCommon = 0) {
    const user = getLogonUser() ?? {}
    return {
      ...rowOf('applications', app),
      primaryKeyId: `${user.tenant_id}_${user.vlt_user_id}_${app.serviceCode}`,
      serviceCode: columnText(app.serviceCode),
      tenantId: columnText(app.tenantId || user.tenant_id),
      qzId: columnText(app.qzId || user.qz_id),
      vltUserId: columnText(app.vltUserId || user.vlt_user_id),
      memberId: columnText(app.memberId || user.member_id),
      isCommon: numberOf(isCommon || app.isCommon),
      categoryId: columnText(app.categoryId),
      tqeId: columnText(app.tqeId),
      url: columnText(app.url),
      serviceIcon: columnText(app.serviceIcon),
      serviceType: app.serviceType || 0,
      serviceName: columnText(app.serviceName),
      serviceNameMultiLangText: columnText(app.serviceNameMultiLangText),
      localTimestamp: app.localTimestamp || clock.now(),
    }
  }

  return {
    /** Replaces whole rows. */
    async insertApps(
      given: AppRecord | readonly AppRecord[],
      success?: (first?: object) => void,
      error?: (failure: unknown) => void,
    ) {
      if (!given) return
      // The rows are built inside the function, so that a failure in building them takes the same
      // way as one in writing them.
      const store = async () => {
        const data = listOf(given).map(app => toAppRow(app))
        await manager.insert({ tableName: 'applications', data })
        return data[0]
      }
      await report(store, { success, error })
    },

    // Matches the stored columns, not the key: a row that was inserted with another tenantId
    // stays. Without both ids nothing is deleted.
    async deleteAllApps() {
      const { tenant_id: tenantId, vlt_user_id: vltUserId } = getLogonUser() ?? {}
      if (!tenantId || !vltUserId)
        return logger.error({ message: 'delete all apps missing required user information' })
      const sql = 'DELETE FROM applications WHERE tenantId = @tenantId AND vltUserId = @vltUserId'
      const failure = { message: '删除所有应用失败' }
      await report(() => dbClient.execDelete(sql, { tenantId, vltUserId }), {}, failure)
    },

    /** Sets name, time and whether it is a common one; `isCommon` 1 makes all of a list common. */
    async updateAppProps(given: AppRecord | readonly AppRecord[], isCommon = 0) {
      // Name and time are always written. A record without them sets the name to '' and the time
      // to now, so callers must pass the values that they want to keep.
      const update = async () =>
        dbClient.updateBatch(
          `UPDATE applications SET isCommon = @isCommon, serviceName = @serviceName, localTimestamp = @localTimestamp
           WHERE tenantId = @tenantId AND vltUserId = @vltUserId AND serviceCode = @serviceCode`,
          listOf(given).map(app => toAppRow(app, isCommon)),
        )
      // For a single record the caller gets the result, or the failure, itself; a list goes
      // through `report` and resolves to nothing.
      if (!Array.isArray(given)) return update()
      await report(update, {}, { message: '更新应用属性失败' })
    },

    /** The applications of the user's tenant. Conditions, fields and an order of unknown columns are left out. */
    async queryApps({ conditions = {}, fields = [], orderBy = '', orderDir = '' }: AppQuery = {}) {
      const columns = fields.filter(field => field === '*' || isAppColumn(field))
      const given = Object.entries(conditions).filter(([name, value]) => isAppColumn(name) && isGiven(value))
      // The tenant comes first so that a tenantId among the conditions replaces it. With nobody
      // signed in it is bound as null, and as `=` is never true for null, no row is found.
      const wanted = { tenantId: getLogonUser()?.tenant_id, ...Object.fromEntries(given) }
      const { sql, values } = allOf(Object.entries(wanted).map(([name, value]) => matches(name, value)))
      const order = isAppColumn(orderBy) ? orderBy : 'localTimestamp'
      const direction = orderDir.toUpperCase() === 'DESC' ? 'DESC' : 'ASC'
      // `allOrFail` throws when there is no answer, so a failed read is not mistaken for a user
      // without applications.
      const find = () =>
        dbClient.allOrFail<StoredApp>(
          `SELECT ${columns.join(',') || '*'} FROM applications WHERE ${sql} ORDER BY ${order} ${direction}`,
          values,
        )
      return report(find, {}, { message: '查询应用失败' })
    },
  }
}

/**
 * '%a_%' becomes a search for the literal 'a_' anywhere in the column, and '%a%b%' one for 'a%b',
 * as only the outer signs are taken off. 'a_%' lacks the first sign and is compared as a whole.
 */
function matches(column: string, value: string | number | null | undefined): Statement {
  const keyword = typeof value === 'string' && /^%(.*)%$/s.exec(value)
  return keyword
    ? contains(column, column, keyword[1])
    : { sql: `${column} = @${column}`, values: { [column]: value ?? null } }
}
