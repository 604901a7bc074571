import { lang } from '#common/language'
import { GROUP_ASSISTANT, foldIdOf } from '#im/cache/digests/foldDigest'

export const groupAssistantId = foldIdOf(GROUP_ASSISTANT)
export const subscriptionsId = foldIdOf('订阅号')

/** The client itself has named these. */
const namedByClient = new Set([groupAssistantId, subscriptionsId, 'notify_vmail', 'spaceassistant'])

/** What others have called something stays as it is in every language. */
export const shownName = (id: string, name: string): string => (namedByClient.has(id) ? lang(name) : name)
