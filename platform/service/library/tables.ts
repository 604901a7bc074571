/** A library is named by the number of its group; a member's own by "member-" and his id. */
export const libraryTables = `
CREATE TABLE IF NOT EXISTS libraryEntry (
  fid TEXT PRIMARY KEY,
  library TEXT NOT NULL,
  parent TEXT NOT NULL DEFAULT '0',
  title TEXT NOT NULL,
  fileExt TEXT NOT NULL DEFAULT '',
  isFolder INTEGER NOT NULL DEFAULT 0,
  file TEXT NOT NULL DEFAULT '',
  size INTEGER NOT NULL DEFAULT 0,
  creator TEXT NOT NULL,
  updated INTEGER NOT NULL
) WITHOUT ROWID;
CREATE INDEX IF NOT EXISTS entriesOfFolder ON libraryEntry (library, parent);

CREATE TABLE IF NOT EXISTS libraryRight (
  id INTEGER PRIMARY KEY,
  fid TEXT NOT NULL REFERENCES libraryEntry (fid),
  member TEXT NOT NULL DEFAULT '',
  roleId INTEGER NOT NULL,
  UNIQUE (fid, member)
);

CREATE TABLE IF NOT EXISTS libraryDefault (
  library TEXT PRIMARY KEY,
  roleId INTEGER NOT NULL
) WITHOUT ROWID;
`
