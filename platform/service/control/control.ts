import type { Backend } from '../backend'
import type { MemberOptions } from '../account/people'
import type { Received } from '../http/call'
import type { RecordedFrame } from '../im/hub'
import { type Entry, nameOf } from '../library/entries'
import type { Outgoing } from '../im/messenger'
import { Reply, badRequest } from '../http/reply'
import type { NewRelease } from '../releases/releases'
import type { NewNotice } from '../work/notices'
import type { NewWorkItem } from '../work/workItems'

export interface RecordedRequest {
  time: number
  method: string
  path: string
  query: Record<string, string>
  headers: Received['headers']
  body: string
}

/** What the next `times` matching requests meet; fields that are absent match or change nothing. */
export interface Rule {
  method?: string
  /** The path, or its beginning followed by "*". */
  path?: string
  times?: number
  /** Milliseconds before the answer. */
  delay?: number
  /** The answer waits for this. */
  held?: Promise<void>
  /** With a status or a body the request never reaches its handler, unless it works first. */
  status?: number
  body?: unknown
  /** What was asked for happens at once; the answer comes late, or another one comes in its place. */
  worksFirst?: boolean
}

/** `content` is a text, or the whole body of the message. */
export type ControlMessage = Partial<Omit<Outgoing, 'from' | 'to' | 'content'>> & {
  from: string | number
  to: string | number
  content: unknown
}

export interface ControlPush {
  member: string | number
  from?: string | number
  group?: string
  category: string
  attributes: object
}

const asText = (content: unknown) => (typeof content === 'string' ? content : JSON.stringify(content))

const recordLimit = 5000
const bodyLimit = 100_000

const matches = (rule: Rule, { method, path }: Received) =>
  (!rule.method || rule.method === method) &&
  (!rule.path || (rule.path.endsWith('*') ? path.startsWith(rule.path.slice(0, -1)) : rule.path === path))

/** How tests and tools steer the service, in process or through `/control`. */
export class Control {
  private recorded: RecordedRequest[] = []
  private rules: Rule[] = []

  constructor(private readonly backend: Backend) {}

  /** The requests so far, oldest first. */
  requests = (): RecordedRequest[] => [...this.recorded]

  /** What clients have sent for diagnosis. */
  uploadedLogs = (): Backend['uploadedLogs'] => [...this.backend.uploadedLogs]

  forgetRequests = (): void => {
    this.recorded = []
  }

  addRule = (rule: Rule): void => {
    this.rules.push({ ...rule, times: rule.times ?? 1 })
  }

  clearRules = (): void => {
    this.rules = []
  }

  /** Codes that wait to be typed in, by the number or address that they were sent to. */
  codes = (): { receiver: string; code: string }[] =>
    this.backend.tickets.all('code').map(({ receiver, code }) => ({ receiver, code }))

  /** Confirms the newest QR code, or the given one, as that member would on the phone. */
  confirmQr = (member: number, code?: string): void => {
    const id = code ?? this.backend.tickets.all('qr').at(-1)?.id
    if (!id) throw badRequest('no QR code waits')
    this.backend.tickets.change<'qr'>(id, { confirmedBy: member })
  }

  /** What the second factor of the newest pending sign-in expects. */
  secondFactor = (): { member: number; code: string } | undefined => {
    const ticket = this.backend.tickets.all('secondFactor').at(-1)
    return ticket && { member: ticket.member, code: ticket.code }
  }

  /** Lets the face check of the newest pending sign-in succeed. */
  passFace = (): void => {
    const ticket = this.backend.tickets.all('secondFactor').at(-1)
    if (!ticket) throw badRequest('no sign-in waits for a face')
    const { id, ...data } = ticket
    this.backend.tickets.change<'secondFactor'>(id, { ...data, facePassed: true })
  }

  /** The token of a link that signs the member in once: "zeq://x/start/" and the token. */
  linkToken = (member: number): string => this.backend.tickets.issue('link', { member })

  changeMember = (id: number, changes: MemberOptions): void => {
    const member = this.backend.people.get(id)
    if (!member) throw badRequest(`no member ${id}`)
    this.backend.people.change(member, changes)
    if (changes.password === undefined) return
    // whoever knows the old password is out
    this.expire(id)
    this.kick(id, 4011)
  }

  /** Signs a member in without any check, for tests that begin behind the login. */
  tokens = (id: number): { accessToken: string; imToken: string; expiration: number } => {
    const [space] = this.backend.people.spacesOf(id)
    if (!space) throw badRequest(`no member ${id}`)
    const { accessToken } = this.backend.sessions.open({ member: id, space: space.id, device: 'control' })
    const { token, expiration } = this.backend.sessions.issueImToken(id)
    return { accessToken, imToken: token, expiration }
  }

  frames = (member?: string | number): RecordedFrame[] =>
    this.backend.messenger.hub.frames(member === undefined ? undefined : String(member))

  /** A frame to all devices of a member. */
  send = (member: string | number, opcode: number, body?: unknown): void =>
    this.backend.messenger.hub.tell(String(member), opcode, body)

  /** Cuts the links of a member, or leaves them open and silent. */
  drop = (member: string | number, { silent = false } = {}): void =>
    this.backend.messenger.hub.drop(String(member), silent)

  /** Ends the links of a member for good: 409 second login, 4010 kicked, 4011 password changed, 403 refused. */
  kick = (member: string | number, code = 4010): void =>
    this.backend.messenger.hub.kickAll(String(member), code)

  /** A push to all devices of a member; from the service itself when no member is named. */
  push = ({ member, from = 'service', ...push }: ControlPush): void =>
    this.backend.messenger.push([String(member)], { ...push, from: String(from) })

  /** Every frame from and to a member takes so many milliseconds from now on. */
  delay = (member: string | number, milliseconds: number): void =>
    this.backend.messenger.hub.delay(String(member), milliseconds)

  /** The frames that `work` causes, each to be sent by a call: so they can come faster than the service takes them in. */
  holdBack = (work: () => void): (() => void)[] => this.backend.messenger.hub.holdBack(work)

  /** A message as if that member, or that public account, had sent it. */
  message = ({ content, ...message }: ControlMessage): { id: string; sessionVersion: number } => {
    const stored = this.backend.messenger.post({
      type: 'chat',
      contentType: 2,
      ...message,
      from: String(message.from),
      to: String(message.to),
      content:
        typeof content === 'string' && !content.startsWith('{')
          ? JSON.stringify({ content })
          : asText(content),
    })
    return { id: stored.id, sessionVersion: stored.version }
  }

  /** Gives a member something to do. */
  workItem = (item: NewWorkItem): { id: string } => ({ id: this.backend.workItems.add(item).id })

  /** Lets an application tell a member something. */
  notice = (notice: NewNotice): { id: string } => ({
    id: this.backend.notices.add({ ...notice, member: String(notice.member) }).id,
  })

  /** Offers a newer client. */
  publish = (release: NewRelease): void => this.backend.releases.publish(release)

  createGroup = ({
    name,
    owner,
    members,
  }: {
    name: string
    owner: number
    members: number[]
  }): { id: string } => {
    const { id } = this.backend.groupActions.create({
      name,
      owner: String(owner),
      members: members.map(String),
    })
    return { id }
  }

  /** The service keeps only the newest messages of a conversation, named by its address. */
  forget = (conversation: string, keep = 0, member: string | number = 1001): void => {
    const { addresses, chats } = this.backend.messenger
    const type = addresses.typeOf(conversation)
    chats.forget(chats.open(type, addresses.id(conversation), String(member)), keep)
  }

  /** What lies in a library, a group's by its number or the member's own: path → text. Folders end with "/". */
  library = (name = 'member-1001'): Record<string, string> => {
    const { library, files } = this.backend
    const pathOf = (entry: Entry) =>
      [...library.entries.above(entry).toReversed(), entry].map(nameOf).join('/')
    const described = library.entries
      .all(name)
      .map(entry =>
        entry.isFolder ? [`${pathOf(entry)}/`, ''] : [pathOf(entry), files.textOf(entry.file) ?? ''],
      )
    return Object.fromEntries(described)
  }

  /** Takes the first file or folder of that name out of a library, as another member would. */
  removeFromLibrary = (title: string, name = 'member-1001'): void => {
    const { entries } = this.backend.library
    const entry = entries.all(name).find(each => nameOf(each) === title)
    if (!entry) throw badRequest(`no ${title} in the library`)
    entries.remove(entry.fid)
  }

  /** Signs a member out everywhere, as an expired session would. */
  expire = (id: number): void => this.backend.sessions.closeAll(id)

  /** Records a request and answers it as the rule that it meets wants it. */
  async meet(received: Received, handle: () => Promise<Reply>): Promise<Reply> {
    const { body, ...rest } = received
    this.recorded.push({
      ...rest,
      time: this.backend.now(),
      body: body.subarray(0, bodyLimit).toString('utf8'),
    })
    if (this.recorded.length > recordLimit) this.recorded.shift()

    const rule = this.rules.find(candidate => matches(candidate, received))
    if (!rule) return handle()
    rule.times = (rule.times ?? 1) - 1
    if (rule.times <= 0) this.rules.splice(this.rules.indexOf(rule), 1)
    const done = rule.worksFirst ? await handle() : undefined
    if (rule.delay) await new Promise(done => setTimeout(done, rule.delay))
    await rule.held
    if (rule.status === undefined && rule.body === undefined) return done ?? handle()
    return new Reply(
      rule.status ?? 200,
      typeof rule.body === 'string' ? rule.body : JSON.stringify(rule.body ?? {}),
    )
  }
}
