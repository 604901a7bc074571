import { randomBytes, scryptSync, timingSafeEqual } from 'node:crypto'
import type { Database } from 'better-sqlite3'

export interface Member {
  id: number
  name: string
  code: string
  mobile: string
  email: string
  photo: string
  title: string
  department: number
  departmentName: string
  /** Nobody signs in to a locked account. */
  locked: boolean
  /** A login from an unknown device needs a code from the phone. */
  checksDevices: boolean
  secondFactor: boolean
}

export interface Space {
  id: number
  tenant: string
  name: string
  shortName: string
}

export type MemberOptions = Partial<
  Pick<Member, 'name' | 'title' | 'photo' | 'email' | 'locked' | 'checksDevices' | 'secondFactor'>
> & { password?: string }

type MemberRow = Omit<Member, 'locked' | 'checksDevices' | 'secondFactor'> & {
  locked: number
  checksDevices: number
  secondFactor: number
}

const options = [
  'name',
  'title',
  'photo',
  'email',
  'locked',
  'checksDevices',
  'secondFactor',
  'password',
] as const

export function hashPassword(password: string): string {
  const salt = randomBytes(16)
  return `${salt.toString('hex')}:${scryptSync(password, salt, 32).toString('hex')}`
}

function isPassword(password: string, hash: string): boolean {
  const [salt = '', digest = ''] = hash.split(':')
  return timingSafeEqual(scryptSync(password, Buffer.from(salt, 'hex'), 32), Buffer.from(digest, 'hex'))
}

const toMember = (row: MemberRow): Member => ({
  ...row,
  locked: row.locked === 1,
  checksDevices: row.checksDevices === 1,
  secondFactor: row.secondFactor === 1,
})

/** Members, their departments and the spaces they belong to. */
export class People {
  private readonly select = `SELECT member.id, member.name, code, mobile, email, photo, title, department,
    department.name AS departmentName, locked, checksDevices, secondFactor
    FROM member JOIN department ON department.id = member.department`

  constructor(private readonly database: Database) {}

  all(): Member[] {
    return this.database.prepare<[], MemberRow>(`${this.select} ORDER BY member.id`).all().map(toMember)
  }

  get(id: number | string): Member | undefined {
    const row = this.database
      .prepare<[number], MemberRow>(`${this.select} WHERE member.id = ?`)
      .get(Number(id))
    return row && toMember(row)
  }

  /** Finds a member by mobile number, e-mail address or account name. */
  named(name: string): Member | undefined {
    const row = this.database
      .prepare<[string, string, string], MemberRow>(
        `${this.select} WHERE mobile = ? OR email = ? OR code = ?`,
      )
      .get(name, name, name)
    return row && toMember(row)
  }

  /** The member of that name, if the password is his. */
  proven(name: string, password: string): Member | undefined {
    const member = this.named(name)
    return member && this.hasPassword(member, password) ? member : undefined
  }

  hasPassword(member: Member, password: string): boolean {
    const hash = this.database
      .prepare<[number], string>('SELECT password FROM member WHERE id = ?')
      .pluck()
      .get(member.id)
    return hash !== undefined && isPassword(password, hash)
  }

  change(member: Member, changes: MemberOptions): void {
    for (const name of options) {
      const value = changes[name]
      if (value === undefined) continue
      const stored = name === 'password' ? hashPassword(String(value)) : value
      this.database
        .prepare(`UPDATE member SET ${name} = ? WHERE id = ?`)
        .run(typeof stored === 'boolean' ? Number(stored) : stored, member.id)
    }
  }

  /** The spaces of a member; the first one is entered at sign-in. */
  spacesOf(member: number): Space[] {
    return this.database
      .prepare<[number], Space>(
        `SELECT space.* FROM space JOIN spaceMember ON space.id = space WHERE member = ? ORDER BY space.id`,
      )
      .all(member)
  }

  /** Whom the member shares a space with, and the member. */
  colleaguesOf(member: number): Member[] {
    const spaces = new Set(this.spacesOf(member).map(({ id }) => id))
    return this.all().filter(({ id }) => this.spacesOf(id).some(space => spaces.has(space.id)))
  }

  trustsDevice(member: Member, device: string): boolean {
    return (
      this.database.prepare('SELECT 1 FROM device WHERE member = ? AND device = ?').get(member.id, device) !==
      undefined
    )
  }

  trustDevice(member: Member, device: string): void {
    this.database
      .prepare('INSERT OR IGNORE INTO device (member, device) VALUES (?, ?)')
      .run(member.id, device)
  }
}
