/**
 * A chat is what numbers its messages: a single chat (peer and member are the two members, the lower id
 * first), a group, or what one member and one account write to each other.
 */
export const imTables = `
CREATE TABLE IF NOT EXISTS account (
  id TEXT PRIMARY KEY,
  name TEXT NOT NULL,
  photo TEXT NOT NULL DEFAULT '',
  description TEXT NOT NULL DEFAULT '',
  model INTEGER NOT NULL DEFAULT 0,
  followedByAll INTEGER NOT NULL DEFAULT 1
) WITHOUT ROWID;

CREATE TABLE IF NOT EXISTS chatGroup (
  id TEXT PRIMARY KEY,
  gid INTEGER NOT NULL UNIQUE,
  name TEXT NOT NULL,
  photo TEXT NOT NULL DEFAULT '',
  description TEXT NOT NULL DEFAULT '',
  space INTEGER,
  owner TEXT NOT NULL,
  created INTEGER NOT NULL,
  changed INTEGER NOT NULL,
  settings TEXT NOT NULL DEFAULT '{}'
) WITHOUT ROWID;

CREATE TABLE IF NOT EXISTS groupMember (
  groupId TEXT NOT NULL REFERENCES chatGroup (id),
  member TEXT NOT NULL,
  affiliation TEXT NOT NULL DEFAULT 'member',
  nickname TEXT NOT NULL DEFAULT '',
  joined INTEGER NOT NULL,
  joinVersion INTEGER NOT NULL DEFAULT 0,
  PRIMARY KEY (groupId, member)
) WITHOUT ROWID;
CREATE INDEX IF NOT EXISTS groupsOfMember ON groupMember (member);

CREATE TABLE IF NOT EXISTS leftGroup (
  member TEXT NOT NULL,
  groupId TEXT NOT NULL,
  ts INTEGER NOT NULL,
  PRIMARY KEY (member, groupId)
) WITHOUT ROWID;

CREATE TABLE IF NOT EXISTS chat (
  id INTEGER PRIMARY KEY,
  type TEXT NOT NULL,
  peer TEXT NOT NULL,
  member TEXT NOT NULL,
  version INTEGER NOT NULL DEFAULT 0,
  changed INTEGER NOT NULL DEFAULT 0,
  UNIQUE (type, peer, member)
);

CREATE TABLE IF NOT EXISTS reader (
  member TEXT NOT NULL,
  chat INTEGER NOT NULL REFERENCES chat (id),
  readVersion INTEGER NOT NULL DEFAULT 0,
  joinVersion INTEGER NOT NULL DEFAULT 0,
  removed INTEGER NOT NULL DEFAULT 0,
  changed INTEGER NOT NULL DEFAULT 0,
  PRIMARY KEY (member, chat)
) WITHOUT ROWID;
CREATE INDEX IF NOT EXISTS readersOfChat ON reader (chat);

CREATE TABLE IF NOT EXISTS message (
  chat INTEGER NOT NULL REFERENCES chat (id),
  version INTEGER NOT NULL,
  id TEXT NOT NULL,
  sender TEXT NOT NULL,
  contentType INTEGER NOT NULL,
  content TEXT NOT NULL,
  ts INTEGER NOT NULL,
  changed INTEGER NOT NULL,
  visibles TEXT,
  revoker TEXT,
  statRead INTEGER NOT NULL DEFAULT 0,
  mentioned TEXT,
  PRIMARY KEY (chat, version)
) WITHOUT ROWID;
CREATE UNIQUE INDEX IF NOT EXISTS messageIds ON message (id, chat);
CREATE INDEX IF NOT EXISTS changedMessages ON message (chat, changed);

CREATE TABLE IF NOT EXISTS deletedMessage (
  member TEXT NOT NULL,
  chat INTEGER NOT NULL,
  id TEXT NOT NULL,
  ts INTEGER NOT NULL,
  PRIMARY KEY (member, chat, id)
) WITHOUT ROWID;

CREATE TABLE IF NOT EXISTS conversationSetting (
  member TEXT NOT NULL,
  kind TEXT NOT NULL,
  jid TEXT NOT NULL,
  PRIMARY KEY (member, kind, jid)
) WITHOUT ROWID;

CREATE TABLE IF NOT EXISTS file (
  id TEXT PRIMARY KEY,
  name TEXT NOT NULL,
  type TEXT NOT NULL,
  owner TEXT NOT NULL,
  ts INTEGER NOT NULL,
  data BLOB NOT NULL,
  thumbnail BLOB,
  text TEXT
);
`
