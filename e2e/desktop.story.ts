/*
 * Starts a client for each test and checks what it hands to the desktop, using `client.stage` to
 * see what was opened and to make opening fail.
 */
import { afterEach, expect, it } from 'vitest'
import { startClient } from './client'

let client: Awaited<ReturnType<typeof startClient>>
afterEach(() => client.stop())

it('opens a link outside, where a test of another process sees it', async () => {
  client = await startClient()
  const page = await client.page('index.html')
  const url = 'https://a.example/?q="x"'
  await page.evaluate(link => korvane.invoke('shell-openExternal', { url: link }), url)
  // The whole list is compared, so the link must arrive once, with its quotation marks unchanged.
  expect((await client.stage.look()).opened).toEqual([url])
  await expect(client.stage.chooseInTray('nothing')).rejects.toThrow('has no nothing')
})

it('says so when no program opens a file', async () => {
  client = await startClient()
  const page = await client.page('index.html')
  await page.waitForSelector('input')
  // This has to precede the command, whose failure is what brings up the message.
  await client.stage.setOpensFiles(false)
  await page.evaluate(() => renderer.cmdAsync('shell-openItem', { fullPath: '/tmp/预算 <终稿>.ods' }))
  await page.waitForSelector('::-p-text(文件无法打开，可能没有安装对应的程序)')
})
