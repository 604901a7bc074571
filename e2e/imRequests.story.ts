import { expect, it } from 'vitest'
import type { HttpIM } from '#im/client'
import { startService } from '#service'
import { until } from '#common/testing/until'
import { startClient } from './client'

it('reaches the IM service from a page', async () => {
  const service = await startService()
  const client = await startClient({ service: service.url })
  try {
    const page = await client.page('index.html')
    await until('the HTTP client', () => page.evaluate(() => 'httpIM' in korvane))
    const { imToken } = service.control.tokens(1001)
    const { stages, imEtpKey } = service.settings
    const address = `${service.url}/sysadmin/rest/user/${imEtpKey}/${stages.production.imAppKey}/1001/profile`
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
  } finally {
    await client.stop()
    await service.stop()
  }
})
