/*
 * Reads public accounts from the IM service: several at once, singly through a queue, or one with
 * its info. Bulk reads and queued lookups share `fetchAccounts`, which gives each record of the
 * reply an id; `send` matches these ids with the lookups that wait. The queue belongs to one call
 * of `accountRecords`, so only lookups made through the same returned object share a request.
 */
import { errorText } from '#constant/errorText'
import { recordsIn } from '#common/json'
import { imService } from '../requests/imService'
import { LookupQueue, answerAll } from '../requests/lookupQueue'
import { operation, silence } from '../requests/operation'
import type { Callbacks, KWIMChat } from '../types'
import { isStringAndNotEmpty } from '../valueChecks'

const PAUSE = 400

/** A public account as the service describes it. */
export interface PubAccount {
  id: string
  jid?: string
  name?: string
  [field: string]: unknown
}

type WireAccount = Omit<PubAccount, 'id'>
type Lookup = Callbacks<PubAccount>

interface ManyAccounts {
  ids: string[]
  success?: (accounts: PubAccount[], byId: Record<string, PubAccount>) => void
  error?: (reason?: unknown) => void
}

export function accountRecords(chat: KWIMChat) {
  const { http, im } = imService(chat)
  const { clock, logger } = chat.surroundings
  const limit = chat.getConfig().BETCH_MAXLIMIT.PUBACCOUNT
  // The derived id stands after the spread, so it wins over an `id` in the record. It is '' when
  // the jid gives none.
  const withId = (account: WireAccount): PubAccount => ({
    ...account,
    id: chat.getJIDUtil().getID(account.jid) ?? '',
  })

  async function fetchAccounts(ids: string[]): Promise<PubAccount[]> {
    const path = im`pubaccount/${chat.getUserID()}/items/new`
    const answer = await http.post<{ list?: WireAccount[] } | undefined>(path, { bareJIDs: ids })
    return recordsIn(answer?.list).map(withId)
  }

  /** What fails is tried again for this user. */
  async function send(lookups: Map<string, Lookup>) {
    const report = (message: string) => (err: unknown) => logger.error({ message, extra: { err } })
    const ids = [...lookups.keys()]
    // Taken before the wait, since another user may be signed in by the time the request fails.
    const asker = chat.getUserID()
    try {
      const accounts = new Map((await fetchAccounts(ids)).map(account => [account.id, account]))
      // An id missing from the reply is dropped here. Asked for a and b and told only of a, a
      // hears `success`, while b hears nothing and is not asked for again.
      const answered = new Map([...lookups].filter(([id]) => accounts.has(id)))
      answerAll(
        answered,
        ({ success }, id) => success?.(accounts.get(id)!),
        report('处理订阅号信息成功回调异常'),
      )
    } catch (err) {
      logger.error({ message: '订阅号信息批量查询失败', extra: { err, ids } })
      answerAll(lookups, ({ error }) => error?.(errorText(err)), report('处理订阅号信息失败回调异常'))
      // Throwing makes the queue keep these lookups for another try, so one lookup can hear
      // `error` several times and `success` later. After a change of user nothing is thrown, and
      // the queue lets them go.
      if (asker && chat.getUserID() === asker) throw err
    }
  }

  const queue = new LookupQueue<Lookup>({ clock, pause: PAUSE, limit, send })

  const readAccounts = operation(({ ids }: { ids: string[] }) => Array.isArray(ids) && fetchAccounts(ids))

  return {
    getPubAccounts({ ids, success, error }: ManyAccounts): void {
      readAccounts({
        ids,
        success: accounts =>
          success?.(accounts, Object.fromEntries(accounts.map(account => [account.id, account]))),
        error,
      })
    },
    /** One account. Nobody is called when the service does not know it. */
    getBatchPubInfos({ id, ...callbacks }: { id: string } & Lookup): void {
      // The lookup that waits already keeps its place; a second caller for that id hears `error`
      // at once.
      if (!id || !queue.add(id, callbacks)) callbacks.error?.()
    },
    /** Sends what could not be had while there was no connection. */
    getBatchInfosWhileOnline(): void {
      // Logged first, because sending empties the queue.
      logger.info({ message: '重连后获取订阅号信息', extra: { length: queue.length } })
      queue.sendNow()
    },
    getPubAccountInfo: operation(({ id }: { id: string }) => {
      if (!isStringAndNotEmpty(id)) return
      const path = im`${id}/${chat.getUserID()}/pubaccount/info`
      return http
        .post<{ data?: WireAccount } | undefined>(path, { token: chat.getToken() })
        .then(answer => (answer?.data ? withId(answer.data) : silence))
    }),
  }
}
