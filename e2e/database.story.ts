/*
 * Starts one client after another on the same profile and compares the rows of one table with what
 * an earlier client had reported as stored. Two clients are killed in the middle of writing, and a
 * later one finds its database file overwritten. The page title carries the progress of the
 * writing out of the page.
 */
import { readdirSync, rmSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { setTimeout as sleep } from 'node:timers/promises'
import { afterEach, expect, it } from 'vitest'
import { newProfile, runClient, type RunningClient } from './client'

let profile: string
const clients: RunningClient[] = []
afterEach(async () => {
  // Clients that a test has killed or stopped are still in the list, so `stop` is called on them
  // too. All of them have to be gone before their profile is deleted.
  await Promise.all(clients.splice(0).map(client => client.stop()))
  rmSync(profile, { recursive: true, force: true, maxRetries: 3 })
})

/** A client whose main page has the database of member 1001 open. */
async function signIn() {
  const client = runClient({ profile })
  clients.push(client)
  const page = await (await client.attach()).page('index.html')
  await page.evaluate(() => korvane.invoke('korvane.setContext', { userInfo: { member_id: 1001 } }))
  const count = () =>
    page.evaluate(async () => {
      const row = await korvane.invoke('db.get', 'SELECT count(*) AS count FROM friend')
      return (row as { count: number }).count
    })
  return { client, page, count }
}

it('keeps what was reported as stored when it is killed, and starts anew from a damaged file', async () => {
  profile = newProfile()
  let confirmed = 0
  for (const delay of [50, 120]) {
    const { client, page, count } = await signIn()
    // More rows than confirmed are fine: an insert may reach the file although the kill came
    // before its report.
    expect(await count()).toBeGreaterThanOrEqual(confirmed)
    const stored = await count()
    await page.evaluate(first => {
      const write = async () => {
        // The title moves on only after an insert has resolved. With 5 rows at the start, the
        // first insert has the id `5-5` and then the title becomes 6, which is the number of rows
        // now reported as stored.
        for (let id = first; ; document.title = String(++id))
          await korvane.invoke('db.insert', 'INSERT INTO friend (id) VALUES (?)', `${first}-${id}`)
      }
      // The loop has no end, so waiting for it would keep `evaluate` from returning.
      void write()
    }, stored)
    await page.waitForFunction(first => Number(document.title) > first, {}, stored)
    await sleep(delay)
    confirmed = Number(await page.title())
    client.process.kill('SIGKILL')
    await client.ended
  }
  expect(confirmed).toBeGreaterThan(0)

  const { client, count } = await signIn()
  expect(await count()).toBeGreaterThanOrEqual(confirmed)
  await client.stop()

  const folder = join(profile, 'sqlite')
  const [file] = readdirSync(folder).filter(name => name.endsWith('.db'))
  writeFileSync(join(folder, file!), 'damaged '.repeat(2000))
  const healed = await signIn()
  expect(await healed.count()).toBe(0)
  expect(healed.client.log('database')).toContain('reconstruction succeeded')
})
