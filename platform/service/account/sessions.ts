import { createHash, randomBytes } from 'node:crypto'
import type { IncomingHttpHeaders } from 'node:http'
import type { Database } from 'better-sqlite3'
import { Refusal } from '../http/reply'

export interface Session {
  id: number
  member: number
  space: number
  device: string
  expires: number
}

const day = 86_400_000
export const sessionLifetime = 15 * day
export const imTokenLifetime = day

/** The cookie of the service's hosts that carries the access token. */
export const sessionCookie = 'a00'

/** Tokens lie in the database as digests only. */
const digest = (token: string) => createHash('sha256').update(token).digest('hex')
const newToken = () => randomBytes(24).toString('hex')

const cookie = (headers: IncomingHttpHeaders, name: string) =>
  new RegExp(`(?:^|;\\s*)${name}=([^;]*)`).exec(headers.cookie ?? '')?.[1]

interface Asked {
  query: Record<string, string>
  headers: IncomingHttpHeaders
}

/** Access tokens of signed-in members and the tokens that open an IM connection. */
export class Sessions {
  constructor(
    private readonly database: Database,
    private readonly now: () => number,
  ) {}

  /** An unconfirmed session can do nothing but confirm its device. */
  open(
    session: Omit<Session, 'id' | 'expires'>,
    confirmed = true,
  ): { accessToken: string; identityToken: string } {
    const accessToken = newToken()
    const identityToken = newToken()
    this.database.prepare('DELETE FROM session WHERE expires < ?').run(this.now())
    this.database
      .prepare(
        `INSERT INTO session (token, identityToken, member, space, device, confirmed, expires)
         VALUES (?, ?, ?, ?, ?, ?, ?)`,
      )
      .run(
        digest(accessToken),
        digest(identityToken),
        session.member,
        session.space,
        session.device,
        Number(confirmed),
        this.now() + sessionLifetime,
      )
    return { accessToken, identityToken }
  }

  find(token: string, confirmed = true): Session | undefined {
    return this.database
      .prepare<[string, string, number, number], Session>(
        `SELECT id, member, space, device, expires FROM session
         WHERE (token = ? OR identityToken = ?) AND confirmed = ? AND expires > ?`,
      )
      .get(digest(token), digest(token), Number(confirmed), this.now())
  }

  /** The session of a request: its token stands in the address, in a cookie or, for pages without cookies, beside it. */
  seek({ query, headers }: Asked): Session | undefined {
    const token =
      query.accessToken ||
      query.access_token ||
      cookie(headers, sessionCookie) ||
      cookie(headers, 'vlt_access_token') ||
      query.token ||
      headers.vlt_access_token
    return typeof token === 'string' ? this.find(token) : undefined
  }

  of(asked: Asked): Session {
    const session = this.seek(asked)
    if (!session) throw new Refusal(100010003, '登录已过期，请重新登录')
    return session
  }

  /** Who asks, by his IM token or by his session; nothing for a visitor. */
  memberOf(asked: Asked): number | undefined {
    const token = asked.headers.authorization || asked.query.token
    return (token && this.imMember(token)) || this.seek(asked)?.member
  }

  /** Moves a session to another space and answers its new identity token. */
  enterSpace(session: Session, space: number): string {
    const identityToken = newToken()
    this.database
      .prepare('UPDATE session SET space = ?, identityToken = ? WHERE id = ?')
      .run(space, digest(identityToken), session.id)
    return identityToken
  }

  close(session: Session): void {
    this.database.prepare('DELETE FROM session WHERE id = ?').run(session.id)
  }

  /** Ends every session of a member, with the tokens of the IM connections. */
  closeAll(member: number): void {
    this.database.prepare('DELETE FROM session WHERE member = ?').run(member)
    this.database.prepare('DELETE FROM imToken WHERE member = ?').run(member)
  }

  issueImToken(member: number): { token: string; expiration: number } {
    const token = newToken()
    const expiration = this.now() + imTokenLifetime
    this.database.prepare('DELETE FROM imToken WHERE expires < ?').run(this.now())
    this.database
      .prepare('INSERT INTO imToken (token, member, expires) VALUES (?, ?, ?)')
      .run(digest(token), member, expiration)
    return { token, expiration }
  }

  /** The member whom an IM token was issued to. */
  imMember(token: string): number | undefined {
    return this.database
      .prepare<[string, number], number>('SELECT member FROM imToken WHERE token = ? AND expires > ?')
      .pluck()
      .get(digest(token), this.now())
  }
}
