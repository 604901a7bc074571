import { logger } from '#common/logger'
import type { PubaccountRecord } from '#im/database'
import { KWIMCache } from '../cache'
import type { AccountUpdate } from '../types'
import type { IMPubAccount } from './pubAccount'

/** The service says nothing of accounts that it does not know. After this, whoever needs one asks again. */
const PATIENCE = 30_000

/** Shows what the local table knows of the account, and asks the service. One request serves all who wait. */
export async function loadAccount(
  account: IMPubAccount,
  { force, infoLoaded }: Pick<AccountUpdate, 'force' | 'infoLoaded'> = {},
): Promise<void> {
  if (account.loadedInfo && !force) return infoLoaded?.(account)
  if (typeof infoLoaded === 'function') account.infoLoadedList.push(infoLoaded)
  const now = KWIMCache.clock.now()
  if (account.querying && Math.abs(now - account.askedAt) < PATIENCE) return
  Object.assign(account, { querying: true, askedAt: now })
  const { id } = account
  const row = await storedAccount(id)
  if (row?.id) account.build(row)
  // Without a connection nothing else would put the conversation into its fold.
  if (account.group) refreshEntry(id)
  KWIMCache.chat.getBatchPubInfos({
    id,
    success: info => take(account, info),
    error() {
      account.querying = false
    },
  })
}

async function storedAccount(id: string): Promise<AccountUpdate | undefined> {
  try {
    return await KWIMCache.database.digest.getPubaccountById({ id })
  } catch (err) {
    logger.warn({ message: '读取本地订阅号失败', extra: { id, err } })
  }
}

function take(account: IMPubAccount, info: PubaccountRecord): void {
  const { id } = account
  // the user may have signed out meanwhile
  if (KWIMCache.getPubAccountManager().get(id) !== account) return
  account.querying = false
  account.build({ ...info, id, strong: true, loadedInfo: true })
  KWIMCache.database.digest.insertPubaccount({ ...info, id })
  const entry = refreshEntry(id)
  if (entry) KWIMCache.onDigestUpdated(entry)
  for (const tell of account.infoLoadedList.splice(0)) tell(account)
}

/** The conversation with the account, if there is one, may belong elsewhere now. */
export function refreshEntry(id: string) {
  const digests = KWIMCache.getDigestManager()
  return digests.get(id) && digests.updateCache({ id, type: 'pubaccount' })
}
