import { notBuiltOperations } from '../notBuilt'
import type { DigestLoading } from './records'

export const digestLoading = (): DigestLoading =>
  notBuiltOperations<DigestLoading>('DigestCache', [
    'initCache',
    'getRemote',
    'getRemoteTodo',
    'getUrgentVersions',
    'getLocalDigest',
    'getLocalDigestByVisibles',
  ])
