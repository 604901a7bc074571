import type { Channel, ProtocolEvents } from '#runtime/browser/connection'
import type { Core } from '#runtime/core'
import type { Frames } from '#runtime/pages/frames'

type AuthRequired = ProtocolEvents['Fetch.authRequired'][0]

/** Names and passwords that servers and proxies ask for. */
export class AskedLogins {
  /** The user has given a page his name and password for a server, and the browser keeps them until it ends. */
  areKept = false

  constructor(private readonly core: Core) {}

  answer(channel: Channel, frames: Frames, isOwn: boolean) {
    const asked = new Set<string>()
    const loginFor = ({ requestId, frameId, resourceType, authChallenge }: AuthRequired) => {
      const { source, origin } = authChallenge
      if (source !== 'Proxy') {
        return resourceType === 'Document' && !isOwn ? frames.pageAround(frameId)?.logIn(origin) : undefined
      }
      // What was refused once is wrong; another try would go on for ever.
      if (asked.has(requestId)) return undefined
      asked.add(requestId)
      const { hostname, port } = new URL(origin)
      return this.core.helper.loginFor({ host: hostname, port: Number(port) })
    }
    channel.on('Fetch.authRequired', async challenge => {
      const login = await loginFor(challenge)
      if (login && challenge.authChallenge.source !== 'Proxy') this.areKept = true
      channel.tellBrowser('Fetch.continueWithAuth', {
        requestId: challenge.requestId,
        authChallengeResponse: login
          ? { response: 'ProvideCredentials', ...login }
          : { response: 'CancelAuth' },
      })
    })
  }
}
