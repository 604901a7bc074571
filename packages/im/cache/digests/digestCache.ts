import { DigestStore } from './digestList'
import { digestLoading } from './loading'
import { digestSync } from './sync'

/** The conversation list. */
export type DigestCache = ReturnType<typeof createDigestCache>

export const createDigestCache = () => Object.assign(new DigestStore(), digestLoading(), digestSync())
