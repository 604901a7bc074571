/*
 * Opens web pages inside the client and checks what they may do there: an assistant, the service's
 * own pages and those of a partner. The partner is a small server of this module with an origin of
 * its own. One client serves all stories, and some go on with the page that the story before has
 * left. `go` and `press` lead to a page, `hosted` finds the target that shows it, and the log of
 * the service tells which requests a page has caused.
 */
import { createServer } from 'node:http'
import type { AddressInfo } from 'node:net'
import { afterAll, beforeAll, expect, it } from 'vitest'
import { until } from '#common/testing/until'
import { type Service, startService } from '#service'
import { TestClient } from '#service/testing/client'
import { startMember } from './chatPage'

let service: Service
let zhang: Awaited<ReturnType<typeof startMember>>
// The card and the menu entry are put in place before the client starts, so that it finds them
// there from the beginning.
beforeAll(async () => {
  service = await startService()
  const customData = {
    cardVersion: 9,
    titleZone: { type: 0, title: '一份汇总' },
    assistantAction: { staffId: '8001', actionData: { actionType: 'combineMessage', chatId: 'ipa_8001' } },
  }
  // The card travels as JSON text within the content, not as an object.
  const extend = JSON.stringify({ extend_type: 'universalMessage', customData })
  service.control.message({ from: 2001, to: 1001, contentType: 18, content: { content: '汇总', extend } })
  const member = new TestClient(service)
  member.cookie = `a00=${service.control.tokens(1001).accessToken}`
  const menu = '/ombra-vortl-portal/navbar/pc/api/v3/pc/menubar/personal/menuitem'
  await member.request('POST', menu, { serviceCode: 'approval' })
  zhang = await startMember(service.url, 1001)
})
// `partner` is declared further down, which is fine here: the module has run to its end long
// before this is called.
afterAll(async () => {
  await zhang?.stop()
  await service?.stop()
  partner.close()
})

/**
 * `void` keeps the assigned text from being sent back as a result. A new hash changes the route
 * without loading the client anew.
 */
const go = (route: string) => zhang.page.evaluate(place => void (location.hash = place), route)
const press = (name: string) => zhang.page.locator(`.main-menu [aria-label="${name}"]`).click()
/**
 * Finds a page by the beginning of its address and returns it once its text has `says` in it. A
 * path is completed with the address of the service, while a full address such as the partner's
 * stays as it is. The targets are listed anew at each try, and a page that is just loading counts
 * as not ready, so it is asked again.
 */
const hosted = (address: string, says = '张三，您好') =>
  until(`the page at ${address}`, async () => {
    const target = zhang.page
      .browser()
      .targets()
      .find(found => found.url().startsWith(new URL(address, service.url).href))
    const page = await target?.asPage()
    const text = await page?.evaluate(() => document.body?.innerText).catch(() => '')
    return page && text?.includes(says) && page
  })

it('opens an assistant beside the chat, who hears what is typed now, until Escape', async () => {
  const { page } = zhang
  await zhang.open('李四')
  await (await (await zhang.row('一份汇总')).waitForSelector('.card'))!.click()
  // Waits for the focus too, not only for the page: what is typed next goes to whoever has it.
  const app = await until('the assistant', async () => {
    const target = page
      .browser()
      .targets()
      .find(found => found.url().includes('/app-resource/secretary/'))
    const shown = await target?.asPage()
    return (await shown?.evaluate(() => document.activeElement?.tagName === 'TEXTAREA')) && shown
  })
  // Typed at the client's own page, and still it has to arrive in the assistant.
  await page.keyboard.type('怎么报销？')
  await page.keyboard.press('Enter')
  await app.waitForSelector('::-p-text(报销流程)')
  // the frame that has the key may be gone before it is let go, and then nobody answers the driver
  void page.keyboard.press('Escape').catch(() => {})
  await page.waitForFunction(() => !document.querySelector('.light-app'))
  // Nothing of the question may have slipped into the chat, neither as a draft nor as a message.
  expect([await zhang.draft(), (await zhang.rows()).join().includes('怎么报销')]).toEqual(['', false])
})

/**
 * Answers with what was posted to it: a plain visit shows “partner”, the form further down
 * “partnerhas=posted”.
 */
const partner = createServer(async (request, response) => {
  const posted = (await request.toArray()).join('')
  response.setHeader('Content-Type', 'text/html')
  response.end(`<title>x</title>partner${posted}`)
})
async function openPartner() {
  // Started by the first story that needs it and used by the later ones. Port 0 lets the system
  // choose a free one.
  if (!partner.listening) await new Promise<void>(done => partner.listen(0, 'localhost', done))
  const url = `http://localhost:${(partner.address() as AddressInfo).port}/`
  await go(`/main/commonNav/partner?serviceCode=partner&url=${url}`)
  return hosted(url, 'partner')
}
/** Whoever asks there with a log-in has left the group. */
const exit = '/sorrel-ec-link/group/pc/exit'
/**
 * Counts from the start of the service, so a story that expects none must come before those that
 * do reach this address.
 */
const exits = () => service.control.requests().filter(({ path }) => path === exit)

it('gives a partner’s page neither files nor tokens, and says so', async () => {
  const page = await openPartner()
  const answers = await page.evaluate(async () => {
    const { korvane } = globalThis as never as { korvane: { fs: Record<string, (path: string) => unknown> } }
    // A refusal becomes its text, so that refusals can be compared like answers.
    const ask = (name: string) => Promise.resolve(korvane.fs[name]!('/etc/hostname')).catch(String)
    return [await ask('readFileSync'), await ask('remove'), document.cookie]
  })
  expect(answers).toEqual(['该页面无权使用 fs-readFileSync', '该页面无权使用 fs-rm', ''])

  await page.click('body')
  await page.evaluate(fileKey => {
    const { korvane } = globalThis as never as { korvane: { sendToWindow(record: object): void } }
    // The address to download from is one of the service, where a request with the user's log-in
    // would do harm. The client has to ask first, and after 取消 nothing may have been requested.
    korvane.sendToWindow({ type: 'fileDownload', fileKey, requestId: '1' })
  }, `${service.url}${exit}?gid=1`)
  await zhang.page.waitForSelector('.confirm-wrapper ::-p-text(想下载文件“exit”)')
  await zhang.page.locator('.confirm-wrapper ::-p-text(取消)').click()
  expect(exits()).toEqual([])
})

it('opens what a partner’s page writes or puts together itself, in a frame too', async () => {
  const page = await openPartner()
  await page.evaluate(() => {
    document.body.append(document.createElement('iframe'))
    const form =
      '<form id="sending" action="#sent" method="post" target="_blank"><input name="has" value="posted"></form>'
    document.body.insertAdjacentHTML('beforeend', form)
  })
  // The frame that was just added is the last one.
  const frame = page.frames().at(-1)!
  // Each entry has the text that the new window must show, the page or frame that opens it, and
  // the code that does so. The text also serves as the name of the button.
  for (const [way, place, script] of [
    [
      'written',
      page,
      `const next = open(''); next.document.write('<h1>written</h1>'); next.document.close()`,
    ],
    ['built', page, `open(URL.createObjectURL(new Blob(['<h1>built</h1>'], { type: 'text/html' })))`],
    ['framed', frame, `const next = open('about:blank'); next.document.body.innerHTML = '<h1>framed</h1>'`],
    ['partnerhas=posted', page, `sending.submit()`],
  ] as const) {
    await place.evaluate(
      (name, text) => {
        // The code hangs on a button and runs by a real click, because browsers hold back windows
        // that open without one.
        const button = document.body.appendChild(document.createElement('button'))
        Object.assign(button, { id: name, textContent: name })
        const code = document.body.appendChild(document.createElement('script'))
        code.text = `document.getElementById('${name}').onclick = () => { ${text} }`
      },
      way,
      script,
    )
    // of several windows within half a second only the first opens
    await new Promise(done => setTimeout(done, 600))
    // An attribute selector, since a name with an equals sign cannot stand after `#` as it is.
    await place.click(`[id="${way}"]`)
    await until(`the page that was ${way}`, async () => {
      const opened = page.browser().targets()
      const pages = opened.filter(target => /^(blob:)?http:/.test(target.url()))
      const texts = pages.map(async target =>
        (await target.asPage()).evaluate(() => document.body?.innerText),
      )
      // The text must be equal, not merely contained: the partner's page has these names on its
      // buttons too.
      return (await Promise.all(texts)).includes(way)
    })
  }
})

it('keeps a post and its pictures until the service has them', async () => {
  await go('/main/workCircle')
  const page = await hosted('/sorrel-ec-feed/', '发动态')
  await page.locator('::-p-text(发动态)').click()
  await page.locator('dialog textarea').fill('沙龙现场')
  // The files are made in the page and handed over by events, as no file dialog can be used. The
  // widths 1, 2 and 3 tell the pictures apart later.
  await page.evaluate(() => {
    const drawing = (width: number) => `<svg xmlns="http://www.w3.org/2000/svg" width="${width}" height="9"/>`
    const give = (event: string, ...files: [name: string, content: string][]) => {
      const data = new DataTransfer()
      for (const [name, content] of files)
        data.items.add(new File([content], name, { type: 'image/svg+xml' }))
      // One object does for both kinds: a clipboard event takes `clipboardData` from it, a drag
      // event `dataTransfer`.
      const given = { bubbles: true, cancelable: true, clipboardData: data, dataTransfer: data }
      const Kind = event === 'paste' ? ClipboardEvent : DragEvent
      document.querySelector('dialog textarea')!.dispatchEvent(new Kind(event, given))
    }
    // The second file is called a picture but holds plain text, and has to be refused by name.
    give('paste', ['1.svg', drawing(1)], ['计划.svg', '# 计划'])
    give('drop', ['2.svg', drawing(2)], ['3.svg', drawing(3)])
    // a file dialog that was closed without a choice
    document.querySelector('[type=file]')!.dispatchEvent(new Event('cancel', { bubbles: true }))
  })
  await page.waitForSelector('::-p-text(“计划.svg”不是可以显示的图片)')
  await page.locator('[aria-label="移除2.svg"]').click()

  const path = '/sorrel-ec-feed/posts/add'
  // The first attempt is answered with 503, and the user presses again. The dialog must have kept
  // everything for that.
  service.control.addRule({ method: 'POST', path, status: 503, times: 1, worksFirst: true })
  await page.locator('dialog ::-p-text(发布)').click()
  await page.waitForSelector('.fault ::-p-text(网络异常)')
  await page.locator('dialog ::-p-text(发布)').click()
  await page.waitForSelector('dialog', { hidden: true })
  // One grid with two pictures: 1 and 3 are left without the one removed, and the two attempts
  // have made a single post.
  expect(await page.$$eval('.grid', grids => grids.map(grid => grid.children.length))).toEqual([2])

  await page.locator('.grid button:last-child').click()
  // A width of 3 proves that the last button shows the third picture.
  await page.waitForFunction(() => document.querySelector<HTMLImageElement>('dialog img')?.naturalWidth === 3)
  await page.click('dialog img')
  await zhang.page.keyboard.press('Escape')
  await page.waitForSelector('dialog', { hidden: true })
})

// Goes on with the feed and the post of the story before.
it('closes by Escape what was left open in a page, also after a look elsewhere', async () => {
  const page = await hosted('/sorrel-ec-feed/', '发动态')
  await page.locator('.grid button:last-child').click()
  await page.waitForSelector('dialog')
  await press('文库')
  // the second press, too, leads into the page
  await press('工作圈')
  await press('工作圈')
  // Escape goes to whoever has the focus; sooner, it would not reach the page.
  await page.waitForFunction(() => document.hasFocus())
  await zhang.page.keyboard.press('Escape')
  await page.waitForSelector('dialog', { hidden: true })
})

it('agrees to one request alone, though the next one takes its place under a double press', async () => {
  await press('审批中心')
  const approvals = await hosted('/sorrel-ec-iform/', '待我审批')
  await approvals.locator('.row ::-p-text(费用报销)').click()
  await approvals.locator('button ::-p-text(同意)').click()
  await approvals.waitForSelector('.bar ::-p-text(休假申请)')
  // After the first approval the next request stands there with the same button.
  const next = (await approvals.waitForSelector('button ::-p-text(同意)'))!
  await next.scrollIntoView()
  // The click is reported as the second of a double one, as if the hand had not stopped yet. The
  // request must still be in the list afterwards.
  await next.click({ clickCount: 2 })
  await approvals.locator('[aria-label=返回]').click()
  await approvals.waitForSelector('.row ::-p-text(休假申请)')
})

it('shows what a partner’s page names, and never asks the service for it as the user', async () => {
  const page = await openPartner()
  const address = `${service.url}${exit}?gid=1`
  // Starts something in the page without waiting for its result, and returns once the service has
  // logged one more request. So the check at the end cannot pass merely because nothing was asked.
  const wish = async (script: string) => {
    const earlier = exits().length
    await page.evaluate(`void (${script})`)
    await until('the request', () => exits().length > earlier)
  }
  await page.click('body')
  await wish(`korvane.openWebviewDialog({ url: '${address}' })`)
  // The dialog has to go before the partner's page can be clicked again.
  await zhang.page.$eval('.common-dialog .backdrop', backdrop => (backdrop as HTMLElement).click())
  await page.click('body')
  const images = JSON.stringify([{ fileKey: address, type: 'png' }])
  await wish(`korvane.sendToWindow({ type: 'previewPicture', images: ${images} })`)
  // The last of the three, because it leads away from the partner's page.
  await wish(`location.href = '${address}'`)
  // The requests were made, but none of them carried a cookie.
  expect(exits().filter(({ headers }) => headers.cookie)).toEqual([])
})

it('shows the service’s pages signed on, and keeps them while the user is elsewhere', async () => {
  await press('工作台')
  const workbench = await hosted('/?from=PCClient')
  // A mark that a new load would wipe out. Finding it later proves that the page was kept and not
  // opened again.
  await workbench.evaluate(() => (document.title = 'mine'))
  await go('/main/workCircle')
  await hosted('/sorrel-ec-feed/', '发动态')
  // The application's own address follows on the sign-on.
  await press('审批中心')
  await hosted('/sorrel-ec-iform/', '待我审批')
  await press('工作台')
  // Asked of the same page object as before, which must have outlived the visits elsewhere.
  expect(await workbench.evaluate(() => document.title)).toBe('mine')

  // Pressed once more, the entry leads back from what was opened within.
  await workbench.locator('.tile ::-p-text(未完成任务)').click()
  await hosted('/sorrel-ec-logger/', '新建任务')
  await press('工作台')
  await hosted('/?from=PCClient', '您好')

  // One arrow leads back from the document, the next one from the list.
  const within = await hosted('/?from=PCClient')
  await within.locator('.tile ::-p-text(待我审批)').click()
  await within.locator('.row ::-p-text(出差申请)').click()
  await within.waitForSelector('::-p-text(审批流程)')
  await within.locator('[aria-label=返回]').click()
  await within.waitForSelector('button ::-p-text(发起申请)')
  await within.locator('[aria-label=返回]').click()
  await hosted('/?from=PCClient', '您好')

  // Its token was good for one sign-on; each load asks for its own.
  await zhang.page.locator('[aria-label=重新加载]').click()
  await until('the workbench to load anew', async () => {
    const page = await hosted('/?from=PCClient')
    // The mark is gone and the page's own title is back. A failed reading counts as the old page,
    // so the asking goes on while it loads.
    return (await page.evaluate(() => document.title).catch(() => 'mine')) === '工作台'
  })

  // all pages of the company go with it
  await press('工作圈')
  const feed = await hosted('/sorrel-ec-feed/', '发动态')
  await feed.locator('::-p-text(发动态)').click()
  await feed.locator('dialog textarea').click()
  // Leaves an unfinished post in the feed, which is out of sight when the space is changed.
  await zhang.page.keyboard.type('半篇')
  await press('工作台')
  const again = await hosted('/?from=PCClient')
  await again.locator('button ::-p-text(切换到蓝海创新)').click()
  // The question comes although the unsaved text stands in another page than the one with the
  // button.
  await zhang.page.locator('.confirm-wrapper ::-p-text(您填写的内容尚未保存)').wait()
  await zhang.page.locator('.confirm-wrapper .theme-btn').click()
  await until('the other space', async () => {
    const tenant = await zhang.page.evaluate(() => korvane.context.getTenantId())
    return tenant === 'lanhai2021'
  })
})
