import type { IMNotifyMessage } from '../notices/notifyMessage'
import { notBuilt } from '../notBuilt'
import type { DigestUpdate } from '../types'
import { DigestEntry } from './entry'

/** The entry of work or alarm notifications. */
export class IMNotifyDigest extends DigestEntry {
  mute = false
  declare message?: IMNotifyMessage
  notify?: IMNotifyMessage
  querying = false

  build(_update: DigestUpdate): void {
    notBuilt('IMNotifyDigest.build')
  }

  sysInfo(_update: DigestUpdate): void {
    notBuilt('IMNotifyDigest.sysInfo')
  }

  analysisNotifyMessage(_update?: { force?: boolean }): void {
    notBuilt('IMNotifyDigest.analysisNotifyMessage')
  }
}
