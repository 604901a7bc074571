/*
 * Fills an empty database with the invented company inside one transaction. Departments, members
 * and spaces go in first as plain rows; groups and conversations then go through the messaging
 * object, followed by documents, samples and favourites. The steps that need a time share one
 * `now`. A database that already holds a member is left alone, so a second call writes nothing.
 */
import type { Database } from 'better-sqlite3'
import { hashPassword } from '../account/people'
import type { Messaging } from '../im/index'
import { seedConversations, seedGroups } from './conversations'
import { Records } from '../personal/records'
import { seedDocuments } from './documents'
import { seedFavourites } from './favourites'
import { seedSamples } from './samples/seedSamples'
import { departments, members, partnerMembers, spaces, special } from './people'

/** The sample company lives on loopback alone, with invented people: one password for all is no secret. */
export const samplePassword = 'Xinghe2024'

/**
 * A four-digit id gives eleven digits: 1001 becomes 13800001001.
 */
export const mobileOf = (id: number) => `1380000${id}`

function seedPeople(database: Database) {
  const addDepartment = database.prepare('INSERT INTO department (id, name) VALUES (?, ?)')
  for (const [id, name] of Object.entries(departments)) addDepartment.run(Number(id), name)
  const password = hashPassword(samplePassword)
  const addMember = database.prepare(
    `INSERT INTO member
      (id, name, code, mobile, email, title, department, password, locked, checksDevices, secondFactor)
     VALUES (?, ?, ?, ?, ?, ?, ?, ?, ?, ?, ?)`,
  )
  // The values follow the column order of the insert. The three flags become 0 or 1 because
  // better-sqlite3 does not bind booleans.
  for (const [id, name, code, title, department] of members) {
    addMember.run(
      id,
      name,
      code,
      mobileOf(id),
      `${code}@xinghe.example`,
      title,
      department,
      password,
      Number(id === special.locked),
      Number(id === special.checksDevices),
      Number(id === special.secondFactor),
    )
  }
  const addSpace = database.prepare(
    'INSERT INTO space (id, tenant, name, shortName) VALUES (@id, @tenant, @name, @shortName)',
  )
  const enter = database.prepare('INSERT INTO spaceMember (space, member) VALUES (?, ?)')
  // The first space takes in all members, later ones only `partnerMembers`, so the order of
  // `spaces` matters; `tenantOf.ts` relies on it too.
  spaces.forEach((space, index) => {
    addSpace.run(space)
    const inside = index === 0 ? members.map(([id]) => id) : partnerMembers
    inside.forEach(id => enter.run(space.id, id))
  })
}

/** 张三 has friends, and somebody waits for his answer. */
function seedFriends({ friendships }: Messaging) {
  for (const friend of ['2003', '2004', '3001']) friendships.befriend('1001', friend)
  friendships.leaveAsked('3005', '1001', '你好，我是沈梦瑶')
}

interface CompanyOptions {
  now: number
  url: string
  conversations: boolean
  samples: boolean
}

/** Fills a new database with the sample company, and says so; one that has members stays as it is. */
export function seedCompany(
  database: Database,
  messaging: Messaging,
  { now, url, conversations, samples }: CompanyOptions,
): boolean {
  if (database.prepare('SELECT 1 FROM member LIMIT 1').get()) return false
  // `transaction` only wraps the function; the trailing `()` runs it. When a step throws, the
  // member rows roll back, so the next call can start over.
  database.transaction(() => {
    seedPeople(database)
    seedGroups(messaging, url, now)
    // Leaving here still commits people and groups and still reports true; `samples` then has no
    // effect.
    if (!conversations) return
    seedFriends(messaging)
    seedConversations(messaging, url, now)
    seedDocuments(database, messaging, now)
    if (samples) seedSamples(messaging, url, now)
    seedFavourites(new Records(database), messaging, samples)
  })()
  return true
}
