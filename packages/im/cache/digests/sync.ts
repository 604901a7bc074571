import { notBuiltOperations } from '../notBuilt'
import type { DigestSync } from './records'

export const digestSync = (): DigestSync =>
  notBuiltOperations<DigestSync>('DigestCache', [
    'offlineMessages',
    'getDigestVersion',
    'checkloclaDigestIsNeedUpdate',
    'getVersionsByBatch',
    'requestDigestVisible',
  ])
