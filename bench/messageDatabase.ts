/*
 * Opens a message database in a temporary profile and supplies the messages to fill it with. A
 * call on the database goes through invoke, which turns the channel into a method of the service
 * and passes the SQL on. The messages come from a separate source that keeps its own counters, so
 * a caller creates one source and draws all its batches from it.
 */
import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { systemClock } from '#common/clock'
import { randomNumbers } from '#common/testing/random'
import { type DBManager, createDBManager } from '#im/database/DBManager'
import { channelMethods } from '#main/database/channels'
import { createDBService } from '#main/database/DBService'
import type { Logger } from '#main/types'
import type { Invoke } from '#preload/signatures'

const silent = () => {}
const dbLogger: Logger = {
  debug: silent,
  info: silent,
  warn: console.warn,
  error: console.error,
  fatal: console.error,
}

/** The pages' families on a member's file behind its worker: all of the way but the step from page to shell. */
export async function openMessageDatabase() {
  const profile = mkdtempSync(join(tmpdir(), 'korvane-bench-'))
  const service = createDBService(1001, {
    folder: join(profile, 'sqlite'),
    stage: 'production',
    scriptFile: join(process.cwd(), 'dist/main/database.js'),
    dbLogger,
    isLogOpen: () => false,
  })
  await service.initialize()
  const invoke = (channel: keyof typeof channelMethods, sql: string, ...args: unknown[]) =>
    service.execSql(channelMethods[channel], sql, ...args)
  // What the pages would take from their surroundings is replaced by fixed answers: a name is its
  // own spelling, and each request over http is refused.
  const database: DBManager = createDBManager({
    invoke: invoke as Invoke,
    clock: systemClock,
    getUserID: () => '1001',
    getLogonUser: () => undefined,
    getNode: memberId => `${memberId}.zeq.drumlet`,
    getFileUrl: path => path,
    http: { get: () => Promise.reject(new Error('no network')) },
    spelling: { getInitial: name => name, getIntegrated: name => name },
  })
  return {
    database,
    /** The user-data folder of a client that has the file as member 1001's. */
    profile,
    close: () => service.terminate(),
    // Call it after close, and after any client that uses the profile has stopped.
    remove: () => rmSync(profile, { recursive: true, maxRetries: 3 }),
  }
}

/**
 * They are joined without spaces, as in 明天开会. The searches of the database bench rest on this
 * list: 会议室 is in it, while 不存在 and nowhere cannot arise from it.
 */
const words =
  '明天 上午 十点 开会 请 准时 参加 项目 进度 报告 已经 发给 客户 我们 需要 确认 合同 预算 审批 流程 谢谢 收到 好的 稍后 电话 联系 会议室 文件 更新 版本 测试 上线 发布 计划 周报 数据 分析 系统 问题 解决 the build report deploy review server'.split(
    ' ',
  )

/** 1 to 60 words, more often few than many. */
export const textOf = (random: ReturnType<typeof randomNumbers>) =>
  Array.from({ length: 1 + random(1 + random(60)) }, () => words[random(words.length)]).join('')

/** Texts in 200 conversations, one every 30 seconds, the same in every run. */
export function messageSource() {
  // The order of the random draws below decides every text, chat and sender after it, so a draw
  // added in between changes all the data. A second source begins again at the same ids.
  let stored = 0
  const random = randomNumbers()
  const versions = new Map<string, number>()

  function next() {
    const text = textOf(random)
    const id = `00000000-0000-4000-8000-${String(++stored).padStart(12, '0')}`
    const oppositeId = `group${random(200)}`
    // Each conversation counts its versions from 1 without a gap, which lets a range of 50
    // versions hold 50 messages.
    const sessionVersion = (versions.get(oppositeId) ?? 0) + 1
    versions.set(oppositeId, sessionVersion)
    return {
      id,
      packetId: id,
      type: 'groupchat',
      content: JSON.stringify({
        content: text,
        extend: '{"font":"","size":12}',
        supply: { version: 2 },
      }),
      contentType: 2,
      oppositeId,
      matchText: text,
      dateline: 1.7e12 + stored * 30_000,
      sessionVersion,
      senderId: `${1000 + random(300)}.zeq.drumlet`,
      mucid: `${oppositeId}.zeq.drumlet`,
      receiver: '1001.zeq.drumlet',
      read: 1,
    }
  }
  return (count: number) => Array.from({ length: count }, next)
}
