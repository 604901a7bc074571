import { randomInt, randomUUID } from 'node:crypto'
import type { Member, People } from '../account/people'
import type { Messenger } from '../im/messenger'
import { translatorOf } from '../pages/language'
import type { Records } from '../personal/records'
import type { Appointments } from '../work/appointments'

interface Room {
  id: string
  code: string
  /** Of the appointment that is held there; '' without one. */
  title: string
  /** Whose room it is. */
  host: string
  /** Of a cast: the room that shows it, empty until the member has named one. */
  receiver?: string
  seats: Seat[]
  /** Who was called and has not answered, with who called him. */
  ringing: Map<string, { caller: string; giveUp: NodeJS.Timeout }>
  /** Who got a card of it, and may come. */
  invited: Set<string>
  version: number
  waiting: (() => void)[]
}

/** Somebody in a meeting, on one device. */
export interface Seat {
  id: string
  room: Room
  member: Member
  hasLeft: boolean
  /** How often he asked to invite somebody. */
  invitations: number
  /** Ends his presence when nobody looks for him any more: his client is gone. */
  absence: NodeJS.Timeout
}

const ringTime = 45_000
/** Whoever waits for news asks again after that. */
const longestWait = 20_000

/** The meetings that are held now, and who is in them. Nothing of it is kept. */
export class MeetingRooms {
  private readonly rooms: Room[] = []
  private readonly seats = new Map<string, Seat>()

  constructor(
    private readonly people: People,
    private readonly messenger: Messenger,
    private readonly url: string,
    private readonly appointments: Pick<Appointments, 'heldIn'>,
    private readonly records: Pick<Records, 'list'>,
  ) {}

  /** Everybody has a room of his own, which is there as soon as somebody enters it. */
  personalCode = (member: number): string => `482913${member}`

  addressOf = ({ code }: { code: string }): string => `${this.url}/meeting-sdk/meeting/${code}`

  /** The room of an appointment is there as soon as somebody enters it, too. */
  newCode = (): string => String(randomInt(100_000_000, 1_000_000_000))

  exists = (code: string): boolean =>
    Boolean(this.find(code) ?? this.ownerOf(code) ?? this.appointments.heldIn(code))

  private find = (code: string) => this.rooms.find(room => room.code === code)
  private ownerOf = (code: string) =>
    code.startsWith('482913') ? this.people.get(code.slice('482913'.length)) : undefined

  /** Into a new room without a code. Nothing when there is no such meeting. */
  enter(member: Member, known?: string): Seat | undefined {
    if (known !== undefined && !this.exists(known)) return undefined
    const code = known ?? this.newCode()
    const room = this.find(code) ?? this.open(code, this.ownerOf(code) ?? member)
    const absence = setTimeout(() => this.leave(seat), 2 * longestWait).unref()
    const seat: Seat = { id: randomUUID(), room, member, hasLeft: false, invitations: 0, absence }
    room.seats.push(seat)
    this.seats.set(seat.id, seat)
    this.changed(room)
    return seat
  }

  /** Alone with the room that shows his screen. */
  cast(member: Member, receiver = ''): Seat {
    const seat = this.enter(member)!
    seat.room.receiver = receiver
    return seat
  }

  castTo({ room }: Seat, receiver: string): void {
    room.receiver = receiver
    this.changed(room)
  }

  private open(code: string, { name }: Member): Room {
    const room: Room = {
      id: randomUUID(),
      code,
      title: this.appointments.heldIn(code)?.title ?? '',
      host: name,
      seats: [],
      ringing: new Map(),
      invited: new Set(),
      version: 0,
      waiting: [],
    }
    this.rooms.push(room)
    return room
  }

  seat = (id: string): Seat | undefined => this.seats.get(id)

  /** Whoever would be left alone leaves too, and is told why. */
  leave(seat: Seat): void {
    if (seat.hasLeft) return
    const { room } = seat
    seat.hasLeft = true
    clearTimeout(seat.absence)
    room.seats = room.seats.filter(other => other !== seat)
    const [last, ...others] = room.seats
    if (last && !others.length) {
      const t = translatorOf(this.records, last.member.id)
      const message = t('{name}已离开，会议已结束', { name: seat.member.name })
      this.tell(String(last.member.id), 'desktopMessageNoResponse', { meetingId: room.id, message })
      return this.leave(last)
    }
    if (!last) {
      this.rooms.splice(this.rooms.indexOf(room), 1)
      for (const member of room.ringing.keys()) this.stopRinging(room, member)
    }
    this.changed(room)
  }

  invite(seat: Seat): void {
    seat.invitations++
    this.changed(seat.room)
  }

  /** What the member's window shows. With the version that he knows he waits for the next one. */
  async look(seat: Seat, known = -1) {
    const { room } = seat
    if (!seat.hasLeft) seat.absence.refresh()
    if (room.version <= known && !seat.hasLeft) {
      await new Promise<void>(done => {
        room.waiting.push(done)
        setTimeout(done, longestWait).unref()
      })
    }
    const { version, code, id, receiver, invited, ringing, seats } = room
    const isExpected = (member: string) =>
      !ringing.has(member) && !seats.some(other => String(other.member.id) === member)
    const namesOf = (members: string[]) => members.map(member => this.people.get(member)?.name ?? '')
    return {
      version,
      code,
      id,
      receiver,
      url: this.addressOf(room),
      people: seats.map(({ member }) => member.name),
      ringing: namesOf([...ringing.keys()]),
      invited: namesOf([...invited].filter(isExpected)),
      hasLeft: seat.hasLeft,
      invitations: seat.invitations,
    }
  }

  private changed(room: Room) {
    room.version++
    for (const tell of room.waiting.splice(0)) tell()
  }

  expect(code: string, members: string[]): void {
    const room = this.find(code)
    if (!room) return
    for (const member of members) room.invited.add(member)
    this.changed(room)
  }

  /** Lets the clients of the called ring until somebody answers, or nobody does. */
  call(caller: number, code: string, members: string[]): void {
    const room = this.find(code)
    if (!room) return
    for (const member of members) {
      if (room.seats.some(seat => String(seat.member.id) === member)) continue
      const giveUp = setTimeout(() => this.answer(room.id, member, 'NoResponse'), ringTime).unref()
      room.ringing.set(member, { caller: String(caller), giveUp })
      this.tell(member, 'desktopMessage', {
        inviterId: String(caller),
        meetingId: room.id,
        meetingCode: code,
        joinUrl: this.addressOf(room),
      })
    }
    this.changed(room)
  }

  /** The caller learns why somebody does not come; the other devices of the called fall silent. */
  answer(roomId: string, member: string, refusal?: 'Refuse' | 'Busy' | 'NoResponse'): void {
    const room = this.rooms.find(({ id }) => id === roomId)
    const call = room && this.stopRinging(room, member)
    if (!call) return
    this.changed(room)
    if (!refusal) return
    const words = {
      Refuse: '{name}拒绝了您的视频会议邀请',
      Busy: '{name}正在会议中',
      NoResponse: '{name}无人接听',
    }
    const t = translatorOf(this.records, Number(call.caller))
    const message = t(words[refusal], { name: this.people.get(member)?.name ?? '' })
    this.tell(call.caller, `desktopMessage${refusal}`, { meetingId: roomId, message })
  }

  private stopRinging(room: Room, member: string) {
    const call = room.ringing.get(member)
    if (!call) return undefined
    clearTimeout(call.giveUp)
    room.ringing.delete(member)
    this.tell(member, 'desktopMessageRemove', { meetingId: room.id })
    return call
  }

  private tell(member: string, category: string, attributes: object) {
    this.messenger.push([member], { from: 'service', category, attributes })
  }
}
