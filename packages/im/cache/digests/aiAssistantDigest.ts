import type { IMDigitalAiAssistant } from '../profiles/assistants'
import { notBuilt } from '../notBuilt'
import type { DigestUpdate } from '../types'
import { DigestEntry } from './entry'

/** The conversation with a tenant's digital assistant. */
export class IMAiAssistantDigest extends DigestEntry {
  declare from?: IMDigitalAiAssistant
  spaceId?: string
  tenantId?: string
  spaceName?: string

  build(_update: DigestUpdate): void {
    notBuilt('IMAiAssistantDigest.build')
  }

  sysInfo(_update: DigestUpdate): void {
    notBuilt('IMAiAssistantDigest.sysInfo')
  }
}
