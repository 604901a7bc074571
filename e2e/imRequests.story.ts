import { mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, it } from 'vitest'
import type { HttpIM } from '#im/client'
import { startService } from '#service'
import { until } from '#common/testing/until'
import { startClient } from './client'

it('reaches the IM service from a page', async () => {
  const folder = mkdtempSync(join(tmpdir(), 'uploads-'))
  const service = await startService()
  const client = await startClient({ service: service.url })
  try {
    const page = await client.page('index.html')
    await until('the HTTP client', () => page.evaluate(() => 'httpIM' in korvane))
    const { imToken } = service.control.tokens(1001)
    const { stages, imEtpKey } = service.settings
    const rest = `${service.url}/sysadmin/rest`
    const tenant = `${imEtpKey}/${stages.production.imAppKey}`
    const address = `${rest}/user/${tenant}/1001/profile`
    const ask = (url: string, token: string) =>
      page.evaluate(
        async (url, token) => {
          const { httpIM } = korvane as unknown as { httpIM: HttpIM }
          httpIM.init({ onTokenExpired() {} })
          httpIM.setToken(token)
          return httpIM.get(url).catch((error: { code: unknown }) => error.code)
        },
        url,
        token,
      )
    expect(await ask(address, imToken)).toMatchObject({ userId: expect.stringContaining('1001') })
    expect(await ask(address, 'forged')).toBe(401)

    // the ways of texts that are too long for a message, and of larger files
    async function upload(way: 'request' | 'large', text: string) {
      const path = join(folder, 'text.txt')
      writeFileSync(path, text)
      const input = await page.evaluateHandle(() =>
        Object.assign(document.createElement('input'), { type: 'file' }),
      )
      await input.uploadFile(path)
      return page.evaluate(
        async (url, way, { files }) => {
          const body = new FormData()
          body.append('file', files![0]!)
          if (way === 'large') {
            const sent = await korvane.sendLarge({ method: 'POST', url, headers: {}, body })
            return String(sent.body)
          }
          return new Promise<string>(done => {
            const request = new XMLHttpRequest()
            request.open('POST', url)
            request.withCredentials = true
            request.upload.onprogress = () => {}
            request.onloadend = () => done(request.responseText)
            request.send(body)
          })
        },
        `${rest}/resource/${tenant}/upload?token=${imToken}`,
        way,
        input,
      )
    }
    for (const [way, text] of [
      ['request', '很长的话'],
      ['large', '很长的话'.repeat(100_000)],
    ] as const) {
      const { attachId } = JSON.parse(await upload(way, text)) as { attachId: string }
      const file = await fetch(`${rest}/resource/${tenant}/download?attachId=${attachId}&token=${imToken}`)
      expect((await file.text()) === text).toBe(true)
    }
  } finally {
    await client.stop()
    await service.stop()
    rmSync(folder, { recursive: true })
  }
})
