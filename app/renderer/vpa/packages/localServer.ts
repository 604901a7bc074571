import { loopbackOrigin } from '#constant/serviceOrigins'
import { jxEnv } from '../environment'

/** A developer may turn to the service for as long as the panel is open. */
const keyOfAway = 'localServerIsOff'

/**
 * The developer's own machine, which gives out pages and cards in the service's place. Only the run of the client names
 * it: what a page could write down would bring anybody's code to a member.
 */
export function getLocalServer(): string | undefined {
  return sessionStorage.getItem(keyOfAway) ? undefined : loopbackOrigin(jxEnv.useLocalServer)
}

export const leaveLocalServer = () => sessionStorage.setItem(keyOfAway, '1')
