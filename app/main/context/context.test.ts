import { expect, it, onTestFinished, vi } from 'vitest'
import { createContext, readContext } from '#main/context/context'
import { createMemberDatabase } from '#main/context/memberDatabase'
import type { DatabaseHandle, Logger, QorContext } from '#main/types'

const logger = { info: vi.fn(), warn: vi.fn(), error: vi.fn() } as unknown as Logger

/** A context with databases that only say what happens to them. */
function start({ failing, saved = new Map() }: { failing?: string; saved?: Map<string, unknown> } = {}) {
  const steps: string[] = []
  const ctx: QorContext = createContext({
    installation: { version: '8.5.2', buildVersion: 11 },
    logPath: '/log',
    router: { push: () => Promise.reject(new Error('no windows here')) },
    logger: () => logger,
    useDataBase: () => members.useDataBase(),
    changed: () => {},
    env: {},
  })
  const members = createMemberDatabase({
    ctx,
    logger,
    configuration: {
      get: key => saved.get(key),
      set: async (key, value) => void saved.set(key, value),
      remove: async key => void saved.delete(key),
    },
    open: member =>
      ({
        initialize: async () => {
          steps.push(`open ${member}`)
          if (member === failing) throw new Error('damaged')
        },
        terminate: async () => {
          steps.push(`close ${member}`)
          return true
        },
      }) as DatabaseHandle,
  })
  members.openAhead()
  return { ctx, steps, members, saved }
}

it('lets pages set their fields and no others', async () => {
  const { ctx, steps } = start()
  await ctx.update({ zoomFactor: 1.5, logPath: 'x', database: 1, version: '0' } as object)
  expect(readContext(ctx, 'zoomFactor')).toBe(1.5)
  expect(readContext(ctx, 'database')).toBeUndefined()
  expect(readContext(ctx)).toMatchObject({
    zoomFactor: 1.5,
    logPath: '/log',
    version: '8.5.2',
    locale: 'zh_CN',
  })
  expect(ctx.database).toBeNull()
  expect(steps).toEqual([])
})

it('follows the signed-in member with the database, one change after the other', async () => {
  const { ctx, steps } = start({ failing: 'broken' })
  await Promise.all(['a', 'b'].map(member_id => ctx.update({ userInfo: { member_id } })))
  await expect(ctx.update({ userInfo: { member_id: 'broken' } })).rejects.toThrow('damaged')
  expect(ctx.database).toBeNull()
  await ctx.update({ userInfo: { member_id: 'c' } })
  await ctx.update({ userInfo: null })
  expect(ctx.database).toBeNull()
  expect(steps).toEqual(['open b', 'close b', 'open broken', 'close broken', 'open c', 'close c'])
})

/** The next start of a client that ended with the member signed in. */
async function startAfter(member_id: string, failing?: string) {
  const last = start()
  await last.ctx.update({ userInfo: { member_id } })
  await last.members.close()
  return start({ saved: last.saved, failing })
}

it.each([
  ['gives it to him', 'a', ['open a', 'close a']],
  ['gives it to nobody else', 'b', ['open a', 'close a', 'open b', 'close b']],
  ['closes it though nobody came', '', ['open a', 'close a']],
])("opens the last member's database ahead and %s", async (_, member_id, expected) => {
  const { ctx, steps, members } = await startAfter('a')
  expect([steps, ctx.database]).toEqual([['open a'], null])
  await ctx.update({ userInfo: { member_id } })
  await members.close()
  expect(steps).toEqual(expected)
})

it('tries a database again that failed ahead, and opens none after a sign-out', async () => {
  const broken = await startAfter('a', 'a')
  await expect(broken.ctx.update({ userInfo: { member_id: 'a' } })).rejects.toThrow('damaged')
  expect(broken.steps).toEqual(['open a', 'open a', 'close a'])

  const { ctx, saved } = await startAfter('a')
  await ctx.update({ userInfo: { member_id: 'a' } })
  await ctx.update({ userInfo: null })
  expect(start({ saved }).steps).toEqual([])
})

it('lets go of a database that nobody has come for', async () => {
  vi.useFakeTimers()
  onTestFinished(() => void vi.useRealTimers())
  const { steps } = await startAfter('a')
  await vi.advanceTimersByTimeAsync(5000)
  expect(steps).toEqual(['open a', 'close a'])
})
