/*
 * Checks the text that loggers write and the way log files turn over. The tests of text use a
 * logger with a fixed clock whose lines go into a list; those of files let LogFile write into a
 * new temporary folder and read back what lies there.
 */
import { mkdtempSync, readFileSync, readdirSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, it } from 'vitest'
import { LogFile } from '#main/logs/logFile'
import { createLogger } from '#main/logs/loggers'

const newPath = () => join(mkdtempSync(join(tmpdir(), 'korvane-logs-')), 'main.log')
/**
 * The parts are local time, as in the log lines, so the expected text is the same in every time
 * zone. Month 0 is January.
 */
const now = () => new Date(2026, 0, 2, 3, 4, 5, 6)

function lines(write: (logger: ReturnType<typeof createLogger>) => void, level = 2) {
  const written: string[] = []
  write(createLogger({ write: line => void written.push(line) }, () => level, now))
  return written
}

it('writes each record on a line of its own, whatever it holds', () => {
  const circle: Record<string, unknown> = { name: 'a' }
  circle.self = circle
  // The same object twice is no circle: it has to be written out both times, while only the
  // reference back to itself becomes "[Circular]".
  const shared = { b: 1 }
  expect(
    lines(logger => {
      logger.debug('below the level')
      logger.info('two\nlines', circle, { first: shared, second: shared, call: () => 1 })
      // JSON.stringify throws on a bigint, so the record must have turned 3n into text before.
      logger.warn({ message: 'record', traceId: 't', extra: { count: 3n } })
      logger.error('open', { url: 'https://a.example/?access_token=abc&x=1#y' })
      // The address inside the address is encoded. Its token has to end at "%26", so that the
      // parameter after it stays readable.
      logger.error('https://a.example/?to=https%3A%2F%2Fb.example%3Ftoken%3Dabc%26x%3D1')
    }),
  ).toEqual([
    '[2026-01-02T03:04:05.006] [INFO] {"message":"two\\nlines","extra":[{"name":"a","self":"[Circular]"},' +
      '{"first":{"b":1},"second":{"b":1}}]}',
    '[2026-01-02T03:04:05.006] [WARN] {"message":"record","traceId":"t","extra":{"count":"3"}}',
    '[2026-01-02T03:04:05.006] [ERROR] {"message":"open","extra":{"url":"https://a.example/?access_token=***&x=1#y"}}',
    '[2026-01-02T03:04:05.006] [ERROR] {"message":"https://a.example/?to=https%3A%2F%2Fb.example%3Ftoken%3D***%26x%3D1"}',
  ])
})

it('takes no time for a long line, and hides a secret that is cut', () => {
  // 1.2 million characters in which a name could begin at every third one: a pattern that read on
  // from each of them to the end would take far too long.
  const address = '%3F'.repeat(400_000)
  const begun = performance.now()
  const [long, cut, encoded] = lines(logger => {
    logger.error(address, { address, parts: Array.from({ length: 100 }, () => address.slice(0, 4000)) })
    // The secret begins after 4983 characters and the text ends at 5083. Wherever between them it
    // is cut, what is left of the secret must be hidden.
    logger.error(`https://a.example/?${'a'.repeat(4950)}&access_token=${'s'.repeat(100)}`)
    logger.error({
      message: 'open',
      extra: `https%3A%2F%2Fa.example%3F${'tokena'.repeat(820)}%3D${'s'.repeat(100)}`,
    })
  })
  expect(performance.now() - begun).toBeLessThan(3000)
  expect(long!.length).toBeLessThan(500_000)
  expect(cut).toMatch(/a&access_token=\*\*\*"}$/)
  expect(encoded).toMatch(/tokena%3D\*\*\*"}$/)
})

it('keeps two full files and lets the oldest go', () => {
  const path = newPath()
  // "one" and "two" take 8 bytes with their line ends, and "three" would make it 14, so a new file
  // begins. "seven" and "eight" make exactly 12, which still fits. The third turnover drops the
  // file with "one" and "two".
  const file = new LogFile(path, { bytes: 12, backups: 2 })
  for (const line of ['one', 'two', 'three', 'four', 'five', 'six', 'seven', 'eight']) file.write(line)
  const found = readdirSync(join(path, '..')).sort()
  expect(found).toEqual(['main.log', 'main.log.1', 'main.log.2'])
  expect(found.map(name => readFileSync(join(path, '..', name), 'utf8'))).toEqual([
    'seven\neight\n',
    'five\nsix\n',
    'three\nfour\n',
  ])
})

it('begins a new line after a half one', () => {
  const path = newPath()
  writeFileSync(path, 'whole\nhal')
  new LogFile(path).write('next')
  expect(readFileSync(path, 'utf8')).toBe('whole\nhal\nnext\n')
})
