/*
 * Gathers the stores, settings and clock that requests share into one object, so that a function
 * can take the whole or, with `Pick`, just the fields it needs. It extends `Messaging`, so
 * whatever asks for a `Messaging` can be handed a backend as it stands. There is no code here,
 * only what must be present.
 */
import type { DeploymentSettings } from '#constant/deploymentSettings'
import type { Database } from 'better-sqlite3'
import type { Keys } from './account/keys'
import type { PendingCards } from './account/pendingCards'
import type { People } from './account/people'
import type { Sessions } from './account/sessions'
import type { Tickets } from './account/tickets'
import type { Messaging } from './im/index'
import type { Repeated } from './http/repeated'
import type { RobotAnswers } from './im/robotAnswers'
import type { MeetingRooms } from './meetings/rooms'
import type { Records } from './personal/records'
import type { Releases } from './releases/releases'
import type { Appointments } from './work/appointments'
import type { Notices } from './work/notices'
import type { WorkItems } from './work/workItems'

/** What all requests work on. */
export interface Backend extends Messaging {
  url: string
  settings: DeploymentSettings
  database: Database
  keys: Keys
  people: People
  sessions: Sessions
  tickets: Tickets
  pendingCards: PendingCards
  repeated: Repeated
  records: Records
  robotAnswers: RobotAnswers
  workItems: WorkItems
  notices: Notices
  appointments: Appointments
  meetings: MeetingRooms
  uploadedLogs: { source: string; name: string; size: number }[]
  releases: Releases
  /**
   * Milliseconds since 1970; a function, so that a caller can put its own clock in place.
   */
  now: () => number
  /** Tells the person at the console something that would reach a phone elsewhere. */
  announce: (line: string) => void
}
