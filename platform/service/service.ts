import type { AddressInfo } from 'node:net'
import type { DeploymentSettings } from '#constant/deploymentSettings'
import { loadKeys } from './account/keys'
import { PendingCards } from './account/pendingCards'
import { People } from './account/people'
import { Sessions } from './account/sessions'
import { checkSignature } from './account/signature'
import { Tickets } from './account/tickets'
import type { Backend } from './backend'
import { ownTenant } from './company/tenantOf'
import { seedCompany } from './company/seed'
import { Control } from './control/control'
import { controlSegment } from './control/routes'
import { Call, type Received } from './http/call'
import { Repeated } from './http/repeated'
import { Refusal, Reply, json } from './http/reply'
import { buildRouter } from './http/routes'
import { type Applications, createHttpServer } from './http/server'
import { answerAs } from './answers/assistants'
import { answerMembers } from './im/assistant'
import { createMessaging } from './im/index'
import { packetHandlers } from './im/packetHandlers'
import { RobotAnswers } from './im/robotAnswers'
import { serveSockets } from './im/socket'
import { MeetingRooms } from './meetings/rooms'
import { languageOf, translator } from './pages/language'
import { Records } from './personal/records'
import { Releases } from './releases/releases'
import { segments } from './segments/index'
import { deploymentSettings } from './settings'
import { endStatuses } from './segments/base/status'
import { remindMembers } from './segments/schedule/reminders'
import { openStore } from './store'
import { Appointments } from './work/appointments'
import { Notices } from './work/notices'
import { seedAppointments, seedTasks, seedWork } from './work/sample'
import { WorkItems } from './work/workItems'

export interface ServiceOptions {
  /** 0 or absent: any free port. */
  port?: number
  /** A name for this computer ("portal.firm.localhost"), which browsers know; absent: its address. */
  host?: string
  /** The SQLite file that keeps the state; absent: memory. */
  file?: string
  /** False: a new sample company has its people and groups, but nobody has written yet. */
  conversations?: boolean
  /** A new sample company has a group "消息样例" with one message of each kind. */
  samples?: boolean
  /** Serves `/control`, through which other processes steer the service. */
  control?: boolean
  /** The company's own, on the service's host. */
  applications?: Applications
  now?: () => number
  /** Gets the codes that would reach a phone or a mailbox elsewhere. */
  announce?: (line: string) => void
}

export interface Service {
  /** The address without a trailing slash. */
  url: string
  /** What a client of this run must know; also at `/client-settings.json`. */
  settings: DeploymentSettings
  /** Whom a client of this run has to trust: the content of its installation's `publisher.json`. */
  publisher: { key: string }
  control: Control
  /** Tells members what begins soon, and whose status has run out. The program does so all the time, tests when they want it. */
  remind: () => void
  stop: () => Promise<void>
}

type Router = ReturnType<typeof buildRouter>

/** Clients that were told of a company's own server look for the messages below this path of it. */
const ownServerMessaging = /^\/ombra-im-core\//

async function answer(backend: Backend, route: Router, received: Received): Promise<Reply> {
  if (received.path === '/client-settings.json') return json(backend.settings)
  const method = received.method === 'HEAD' ? 'GET' : received.method
  const found = route(method, received.path.replace(ownServerMessaging, '/'))
  if (!found) return json({ code: 404, message: '未找到请求的资源' }, 404)
  const { segment, route: entry, params } = found
  try {
    const call = new Call(backend, received, params)
    checkSignature(call, entry.signed)
    if (!entry.open) segment.guard(call)
    const result = await backend.repeated.once(received, () => entry.handle(call))
    return result instanceof Reply ? result : segment.answer(result)
  } catch (error) {
    if (!(error instanceof Refusal)) throw error
    const { code, message, data, status } = error
    const said = translator(languageOf({ backend, received }))(message)
    return segment.refuse(new Refusal(code, said, data, status))
  }
}

const localHosts = ['127.0.0.1', 'localhost']

/** Web pages elsewhere may neither reach the service under a name of theirs nor steer it. */
function isFromHere({ path, headers }: Received, ownHost: string): boolean {
  const host = headers.host?.replace(/:\d+$/, '') ?? ''
  return [ownHost, ...localHosts].includes(host) && !(path.startsWith('/control/') && headers.origin)
}

export async function startService(options: ServiceOptions = {}): Promise<Service> {
  const { host = '127.0.0.1', now = Date.now, announce = () => {} } = options
  const database = openStore(options.file)
  const keys = await loadKeys(database)

  const server = createHttpServer(async received => {
    if (!isFromHere(received, host)) return json({ code: 403, message: '拒绝访问' }, 403)
    if (received.path.startsWith('/control/')) return answer(backend, route, received)
    return control.meet(received, () => answer(backend, route, received))
  }, options.applications)
  await new Promise<void>((done, fail) =>
    server.once('error', fail).listen(options.port ?? 0, '127.0.0.1', done),
  )
  const url = `http://${host}:${(server.address() as AddressInfo).port}`
  const releases = new Releases(database, url, now)
  const settings = deploymentSettings(database, keys, url)
  const people = new People(database)
  const pendingCards = new PendingCards()
  const sessions = new Sessions(database, now)
  const messaging = createMessaging(database, people, settings, now)
  const { messenger } = messaging
  const records = new Records(database)
  const workItems = new WorkItems(database, messenger, url, now, records)
  const notices = new Notices(database, messenger, now)
  const appointments = new Appointments(database)
  const { conversations = true, samples = false } = options
  const isNew = seedCompany(database, messaging, { now: now(), url, conversations, samples })
  if (isNew && conversations) {
    seedWork(workItems, notices, url, now())
    seedAppointments(appointments, records, messenger.groups, now())
    seedTasks(records, now())
  }
  const handlers = packetHandlers(database, messaging)
  const { welcome } = messaging.friendships
  const sockets = serveSockets(server, messenger, sessions, handlers, settings, welcome)
  const backend: Backend = {
    ...messaging,
    url,
    settings,
    database,
    keys,
    people,
    sessions,
    tickets: new Tickets(database, now),
    pendingCards,
    repeated: new Repeated(),
    records,
    robotAnswers: new RobotAnswers(messenger, messaging.groupRobots, url, (robot, member, text, group) =>
      answerAs(robot, { company: backend, member, tenant: ownTenant, text, group }),
    ),
    workItems,
    notices,
    appointments,
    meetings: new MeetingRooms(people, messenger, url, appointments, records),
    uploadedLogs: [],
    releases,
    now,
    announce,
  }
  answerMembers(backend)
  const control = new Control(backend)
  const route = buildRouter(options.control ? [...segments, controlSegment(control)] : segments)
  return {
    url,
    settings,
    publisher: releases.trusted,
    control,
    remind() {
      remindMembers(backend)
      endStatuses(backend)
    },
    async stop() {
      pendingCards.stop()
      backend.robotAnswers.drop()
      for (const socket of sockets.clients) socket.terminate()
      sockets.close()
      server.closeAllConnections()
      await new Promise(done => server.close(done))
      database.close()
    },
  }
}
