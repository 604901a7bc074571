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

    // the way of long texts, which tells how much of them has gone out
    const answer = await page.evaluate(
      url =>
        new Promise<string>(done => {
          const form = new FormData()
          form.append('file', new File(['很长的话'], 'text.txt', { type: 'text/plain' }))
          const request = new XMLHttpRequest()
          request.open('POST', url)
          request.withCredentials = true
          request.upload.onprogress = () => {}
          request.onloadend = () => done(request.responseText)
          request.send(form)
        }),
      `${rest}/resource/${tenant}/upload?token=${imToken}`,
    )
    const { attachId } = JSON.parse(answer) as { attachId: string }
    const file = await fetch(`${rest}/resource/${tenant}/download?attachId=${attachId}&token=${imToken}`)
    expect(await file.text()).toBe('很长的话')
  } finally {
    await client.stop()
    await service.stop()
  }
})
