/*
 * Puts the conversation list together: a `DigestStore` holds the state, and the methods of the
 * other modules are copied onto that one object.
 */
import { DigestStore } from './digestList'
import { digestFilters } from './filters'
import { digestLoading } from './loading'
import { notificationEntries } from './notifications'
import { removeRecentDigest } from './removal'
import { secretaryLists } from './secretaries'
import { spacesAndLabels } from './spaces'
import { digestSync } from './sync'
import { unreadTotals } from './unreadTotals'

/** The conversation list. */
export type DigestCache = ReturnType<typeof createDigestCache>

/**
 * Of two members with the same name the later one stays, and it also hides a method of the store's
 * class.
 */
export const createDigestCache = () =>
  Object.assign(new DigestStore(), {
    removeRecentDigest,
    ...digestFilters(),
    ...unreadTotals(),
    ...secretaryLists(),
    ...spacesAndLabels(),
    ...notificationEntries(),
    ...digestLoading(),
    ...digestSync(),
  })
