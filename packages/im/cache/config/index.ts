import { builtInAccounts } from './accounts'
import { type CachePictures, picturesOf } from './pictures'
import * as vocabulary from './vocabulary'

const MINUTE = 60_000
const HOUR = 60 * MINUTE

/** What `init` loads. */
const INIT_LOAD_MODULE = {
  ROSTERS: true,
  FAVORITES: false,
  GROUPS: true,
  DIGESTS: true,
  AUTO_PRESENCES: false,
  PROFILE: true,
  MSG_TPLS: true,
  TODO_TYPES: true,
  NOTIFY_TPLS: true,
}

const families = [
  ['web', 'pc'],
  ['android', 'ios', 'hos'],
]

const familyOf = (resource: string) => families.find(family => family.includes(resource.split('-', 1)[0]!))

const isNotifyMessage = (id?: string): id is vocabulary.NotifyAccount =>
  id === vocabulary.NOTIDY_DIGEST.APP || id === vocabulary.NOTIDY_DIGEST.ALARM

/** Fills the first place of each name; everything is taken as it stands. */
function replaceUrl(text: string, values?: Record<string, unknown>): string
function replaceUrl<Text>(text: Text, values?: Record<string, unknown>): Text
function replaceUrl(text: unknown, values?: Record<string, unknown>) {
  if (typeof text !== 'string' || !values) return text
  return Object.entries(values).reduce(
    (filled, [name, value]) => filled.replace(name, () => String(value ?? '')),
    text,
  )
}

export type CacheConfig = ReturnType<typeof createConfig>

/** The one record of the cache's constants and settings. Pages write a few entries while it runs. */
export function createConfig(given: Partial<CachePictures> | undefined, ownResource: () => string) {
  const PICTURES = picturesOf(given)
  const config = {
    ...vocabulary,
    PICTURES,
    INIT_LOAD_MODULE,
    /** So much later than the last one, a message shows its time. */
    MESSAGE_MININTERVAL: MINUTE,
    /** A contact's card is loaded again after this. */
    ROSTER_INFO_MAXTIME: HOUR,
    LOCAL_SHOWPIC_SIZE: '246*185',
    LOCAL_CACHE_VERSION: '1571134948428',
    LOCAL_CACHE_MAXSIZE: 2,
    /** The files that have an AI summary. */
    SUMMARY_SUPPORTED_FILE_TYPE: [] as string[],
    SUMMARY_FILE_SIZE_LIMIT: 0,
    /** How long a message can be taken back: by default, and by tenant. */
    REVOKE: { DEFAULT_INTERVAL: HOUR, INTERVAL: {} as Record<string, number> },
    AUTO_PRESENCES: { START: 1000, INTERVAL: 10_000 },
    HISTORY: { MIN_PRE_LENGTH: 10 },
    ...builtInAccounts(PICTURES),

    RESET_BY_CONFIG(options?: { isAiOpened?: boolean }): void {
      Object.assign(config, builtInAccounts(PICTURES, options))
    },
    getNotifyIds: (): vocabulary.NotifyAccount[] => Object.values(vocabulary.NOTIDY_DIGEST),
    isNotifyMessage,
    /** Whether a device is of the same kind as this one. */
    isCommonPlatform(resource?: string): boolean | undefined {
      if (!resource) return
      const family = familyOf(resource)
      return Boolean(family) && family === familyOf(ownResource())
    },
    replaceUrl,
  }
  return config
}
