import { expect, it, vi } from 'vitest'
import { createContext, readContext } from '#main/context/context'
import { createMemberDatabase } from '#main/context/memberDatabase'
import { type DatabaseHandle, type Logger, type QorContext } from '#main/types'

const logger = { info: vi.fn(), warn: vi.fn(), error: vi.fn() } as unknown as Logger

/** A context with databases that only say what happens to them. */
function start({ failing }: { failing?: string } = {}) {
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
  return { ctx, steps }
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
