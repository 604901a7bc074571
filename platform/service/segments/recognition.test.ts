import { chmodSync, mkdtempSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterAll, beforeAll, expect, test, vi } from 'vitest'
import { type Service, startService } from '../index'
import { TestClient } from '../testing/client'

let service: Service
beforeAll(async () => {
  service = await startService({ conversations: false })
})
afterAll(async () => {
  vi.unstubAllEnvs()
  await service.stop()
})

test('text in pictures is read by the computer’s own program, or said to be out of reach', async () => {
  const programs = mkdtempSync(join(tmpdir(), 'programs-'))
  vi.stubEnv('PATH', programs)
  const client = new TestClient(service)
  client.cookie = `a00=${service.control.tokens(1001).accessToken}`
  const read = () =>
    client.request('POST', '/ombra-aip-service/report/api/general/transpond', { body: { data: ['eA=='] } })
  expect(await read()).toMatchObject({ data: null, extrainfo: { status: '420' } })

  const program = join(programs, 'tesseract')
  writeFileSync(program, `#!/bin/sh\n/bin/cat > /dev/null\necho '周 五 羽 毛 球 19:30 A & B'\necho ''\n`)
  chmodSync(program, 0o755)
  expect(await read()).toEqual({ data: [[{ transcription: '周五羽毛球 19:30 A & B' }]] })
})
