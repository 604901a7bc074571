/*
 * Keeps notices in SQLite and tells a member's devices about new ones and about changes of their
 * read state. `store` just writes the row, `add` also sends it as a message, and `mark` updates
 * rows and then pushes the ids with the new unread count. `record` and `history` shape a stored
 * notice for two kinds of list; both rely on `partsOf` to split its `business` JSON. Times come
 * from the `now` that was passed in, unless the caller gives a `createdAt`.
 */
import { randomUUID } from 'node:crypto'
import { OPCODE } from '#im/client/opcode'
import type { Database } from 'better-sqlite3'
import type { Messenger } from '../im/messenger'

/**
 * The index starts with the two columns that `of` compares and goes on with the one it sorts by.
 */
export const noticeTables = `
CREATE TABLE IF NOT EXISTS notice (
  id TEXT PRIMARY KEY,
  account TEXT NOT NULL,
  member TEXT NOT NULL,
  category TEXT NOT NULL,
  title TEXT NOT NULL,
  content TEXT NOT NULL,
  createdAt INTEGER NOT NULL,
  readAt INTEGER NOT NULL,
  changedAt INTEGER NOT NULL,
  business TEXT NOT NULL
);
CREATE INDEX IF NOT EXISTS noticesOfMember ON notice (member, account, createdAt);
`

/** Work notifications, or alerts. */
export type NoticeAccount = 'notify_app' | 'notify_alarm'

export interface Notice {
  /**
   * The primary key: storing a second notice with the same id throws.
   */
  id: string
  account: NoticeAccount
  member: string
  category: string
  title: string
  content: string
  createdAt: number
  /** 0 while unread. */
  readAt: number
  /**
   * Equals `createdAt` at first, then the time of the last `mark` that changed the read state.
   */
  changedAt: number
  /** What it is about: kind, times and ids, as JSON text. */
  business: string
}

/**
 * `business` is given as an object here; `store` turns it into the JSON text that a `Notice`
 * holds.
 */
export type NewNotice = Pick<Notice, 'account' | 'member' | 'category' | 'title' | 'content'> &
  Partial<Pick<Notice, 'id' | 'createdAt'>> & { business?: object }

const statusPush = {
  notify_app: 'notify_work_status_change',
  notify_alarm: 'notify_alarm_status_change',
}

/** The page behind a notice, and the application that sent it, stand beside what it is about. */
function partsOf({ title, content, business }: Notice) {
  // What is taken out here does not appear again in `about`:
  // {"serviceCode":"health","webUrl":"u","sid":"5"} leaves title, content and sid there. Without a
  // `webUrl` the value is undefined, and JSON.stringify drops it.
  const { webUrl, serviceCode = 'notice', ...about } = JSON.parse(business) as Record<string, unknown>
  return { beside: { tenantId: 'xinghe2019', serviceCode, webUrl }, about: { title, content, ...about } }
}

/** What applications tell members. A new notice reaches their devices as a message of its account. */
export class Notices {
  constructor(
    private readonly database: Database,
    private readonly messenger: Messenger,
    private readonly now: () => number,
  ) {}

  /** The newest first. */
  of = (member: string, account: NoticeAccount): Notice[] =>
    this.database
      .prepare<[string, string], Notice>(
        'SELECT * FROM notice WHERE member = ? AND account = ? ORDER BY createdAt DESC, id',
      )
      .all(member, account)

  /**
   * Counts over the same query as the list, so the number and the list agree.
   */
  unread = (member: string, account: NoticeAccount): number =>
    this.of(member, account).filter(({ readAt }) => !readAt).length

  /** Stores one without telling anybody. */
  store({ id = randomUUID(), createdAt = this.now(), business = {}, ...rest }: NewNotice): Notice {
    const notice: Notice = {
      ...rest,
      id,
      createdAt,
      readAt: 0,
      changedAt: createdAt,
      business: JSON.stringify(business),
    }
    // The keys of the object become the column names, so a new field of `Notice` needs a column of
    // the same name in the table. The values are bound as parameters.
    const columns = Object.keys(notice)
    this.database
      .prepare(
        `INSERT INTO notice (${columns.join(', ')}) VALUES (${columns.map(name => `@${name}`).join(', ')})`,
      )
      .run(notice)
    return notice
  }

  add(given: NewNotice): Notice {
    // The row is written before the message goes out, so a device that reacts at once can already
    // find the notice.
    const notice = this.store(given)
    const { addresses, hub } = this.messenger
    hub.tell(notice.member, OPCODE.PUBACCOUNT_MESSAGE.SEND, {
      id: notice.id,
      from: addresses.account(notice.account),
      to: addresses.user(notice.member),
      type: 'pubaccount',
      contentType: 2,
      dateline: notice.createdAt,
      content: this.body(notice),
    })
    return notice
  }

  /** Marks some as read or unread, all without ids; the member's devices hear which. */
  mark(member: string, account: NoticeAccount, isRead: boolean, ids?: string[]): void {
    const now = this.now()
    // Picks just those whose state really changes, so marking twice keeps the first `readAt` and
    // sends nothing. Ids of another member or account have no effect, and an empty list marks
    // none, unlike a missing one.
    const changed = this.of(member, account).filter(
      ({ id, readAt }) => Boolean(readAt) !== isRead && (!ids || ids.includes(id)),
    )
    const update = this.database.prepare('UPDATE notice SET readAt = ?, changedAt = ? WHERE id = ?')
    for (const { id } of changed) update.run(isRead ? now : 0, now, id)
    if (!changed.length) return
    // Sent after the updates, so `unread` is already the new number. `notifyIds` lists what
    // changed even when `updateType` is "all".
    this.messenger.push([member], {
      category: 'KorvaneNotice',
      from: 'notify',
      attributes: {
        noticeType: statusPush[account],
        status: isRead ? 'READ' : 'UNREAD',
        notifyIds: changed.map(({ id }) => id),
        updateType: ids ? 'part' : 'all',
        unread: this.unread(member, account),
      },
    })
  }

  /** The record of the notification centre. */
  record(notice: Notice) {
    // `utime` carries the time of reading and is therefore 0 while the notice is unread.
    const { id, category, title, content, createdAt, readAt } = notice
    const { beside, about } = partsOf(notice)
    return {
      ...beside,
      notifyId: id,
      appId: 'notice',
      catid: category,
      title,
      content,
      ctime: createdAt,
      utime: readAt,
      status: readAt ? 'READ' : 'UNREAD',
      zeqData: about,
    }
  }

  /** The message that brought it, for the conversation list. */
  history(notice: Notice) {
    // `packetId` is the id that `add` gave the live message, and the content comes from the same
    // `body`, so both describe one message.
    const { addresses } = this.messenger
    return {
      notifyId: notice.id,
      status: notice.readAt ? 'read' : 'unread',
      tenantId: 'xinghe2019',
      history: {
        packetId: notice.id,
        sender: addresses.account(notice.account),
        receiver: addresses.user(notice.member),
        content: this.body(notice),
        contentType: 2,
        ts: notice.createdAt,
      },
    }
  }

  /**
   * JSON is nested here: `extend` is text within the content, and `zeqdata` is text within
   * `extend`. A reader has to parse three times to reach a field of `about`.
   */
  private body(notice: Notice): string {
    const { beside, about } = partsOf(notice)
    const extend = {
      ...beside,
      notifyId: notice.id,
      cateid: notice.category,
      zeqdata: JSON.stringify(about),
    }
    // lists with one line for it show this
    const content = [notice.title, notice.content].filter(Boolean).join('：')
    // An empty title or content is left out together with the colon, so a notice with just a title
    // shows that title alone.
    return JSON.stringify({ content, extend: JSON.stringify(extend) })
  }
}
