import { commonTenant } from './commonTenant'
import { friendship } from './friendship'
import { presences } from './presences'
import { RosterStore } from './rosterList'
import { stars } from './stars'

const operations = () => ({ ...friendship(), ...stars(), ...presences(), ...commonTenant() })

/** The contacts, and what the user does with them. */
export type RosterCache = RosterStore & ReturnType<typeof operations>

export const createRosterCache = (): RosterCache => Object.assign(new RosterStore(), operations())
