/*
 * Sends a client messages and pictures that are far too large or malformed, and checks that it
 * still shows the next message and sends texts to the right chat. A small local server plays the
 * address a colleague might send and serves files by name. `say` and its builders `picture`,
 * `card`, `chart` and `answer` put such content into the group 邮包 through the service, while
 * `first` has that group open. The stories share this group and its history.
 */
import { type ServerResponse, createServer } from 'node:http'
import type { AddressInfo } from 'node:net'
import { gzipSync } from 'node:zlib'
import { afterAll, expect, it } from 'vitest'
import { drawPhoto } from '../platform/service/company/picture'
import { until } from '#common/testing/until'
import type { ChatMember } from './chatPage'
import { startReturning } from './company'

const svg = (content: string) =>
  `<svg xmlns="http://www.w3.org/2000/svg" width="100" height="80"><circle id="a0" r="9"/>${content}</svg>`
/**
 * In `growing`, nine levels of ten uses each make a9 stand for 10^9 circles, from less than two
 * thousand characters of text.
 */
const uses = (name: string, count: number) => `<use href="#${name}"/>`.repeat(count)
/** Each part shows the one before ten times. */
const growing = svg(
  Array.from({ length: 9 }, (_, at) => `<g id="a${at + 1}">${uses(`a${at}`, 10)}</g>`).join(''),
)

const blanks = Buffer.alloc(1_000_000, ' ')
/**
 * Three hundred million blanks shrink to a few hundred kilobytes, so the size shows only when the
 * answer is unpacked.
 */
const packed = gzipSync(Buffer.alloc(300_000_000, ' '))
/**
 * Writes the next million bytes when the last have gone out, so memory does not fill up on this
 * side, and ends when the response is no longer writable.
 */
const goOn = (response: ServerResponse) =>
  void (response.writable && response.write(blanks, () => goOn(response)))

/**
 * An entry without a body is answered without end.
 */
const answers: Record<string, { type: string; body?: string | Buffer; encoding?: string }> = {
  'growing.svg': { type: 'image/svg+xml', body: growing },
  'chart.svg': { type: 'image/svg+xml', body: svg(uses('a0', 50)) },
  'photo.png': { type: 'image/png', body: drawPhoto(4000, 3000).data },
  'wide.png': { type: 'image/png', body: drawPhoto(8160, 6120).data },
  'endless.png': { type: 'image/png' },
  'packed.png': { type: 'image/png', body: packed, encoding: 'gzip' },
  'packed.json': { type: 'application/json', body: packed, encoding: 'gzip' },
}
const host = createServer(({ url = '' }, response) => {
  // '/wide.png?2' splits into '', 'wide.png' and '2', so the number makes a new address for the
  // same file. An unknown name gets the empty type and with it a 404.
  const { type, body, encoding = 'identity' } = answers[url.split(/[/?]/)[1] ?? ''] ?? { type: '', body: '' }
  response.setHeader('Access-Control-Allow-Origin', '*')
  response.writeHead(type ? 200 : 404, { 'Content-Type': type, 'Content-Encoding': encoding })
  if (body === undefined) goOn(response)
  else response.end(body)
})
// Port 0 lets the system choose a free one, so `address` gives a usable result only after this.
await new Promise<void>(done => host.listen(0, '127.0.0.1', done))
afterAll(() => {
  // Closing only refuses new connections; the endless answers would hold theirs open, so these are
  // ended too.
  host.close()
  host.closeAllConnections()
})
const address = (name: string) => `http://127.0.0.1:${(host.address() as AddressInfo).port}/${name}`

const { service, start, first } = await startReturning(1001)
const group = service.control.createGroup({ name: '邮包', owner: 2001, members: [1001, 2001] }).id
const say = (content: unknown, contentType = 2) =>
  service.control.message({ from: 2001, to: group, type: 'groupchat', content, contentType })
/**
 * Whatever lies at the path, the message claims the same small size and 400 by 300 pixels.
 */
const picture = (path: string) =>
  say({ content: { path, attachId: path, name: '图.png', size: 9, type: 'png', width: 400, height: 300 } }, 8)

const card = (customData: object) => ({
  content: '[卡片]',
  extend: JSON.stringify({ extend_type: 'universalMessage', customData }),
})

const chart = (series: number) => {
  const lineDataSet = Array.from({ length: series }, (_, at) => ({ label: at, values: [at, 1, 2] }))
  return card({ contentZone: [{ type: 'chartLineView', data: { labels: ['一', '二', '三'], lineDataSet } }] })
}
const answer = (text: string) => card({ contentZone: [{ type: 'markdownView', data: { text } }] })
/**
 * Tags that are left open are opened again by the HTML parser in each following paragraph. Their
 * attributes differ so that none is dropped as a repetition: 900 marks in 2500 paragraphs come to
 * 2,250,000 elements.
 */
const kindsOfBold = Array.from({ length: 900 }, (_, kind) => `<b a${kind}>`).join('')

/** Several clients share the computer with this one. */
const patience = { timeout: 100_000 }

/** What is larger than any screen comes smaller. */
const shown = [1633, 1633, 100, 4000]

/**
 * A picture that has not loaded has the natural width 0 and is dropped. Of all that is sent, the
 * two wide.png, chart.svg and photo.png remain, in this order.
 */
const pictureWidths = ({ page }: Pick<ChatMember, 'page'>) =>
  page.$$eval('.KW_IM-message-item img.image', found =>
    found.map(shown => (shown as HTMLImageElement).naturalWidth).filter(Boolean),
  )

/** The list of chats follows a message a little later, and moves what is pressed next. */
const comesFirst = (name: string) =>
  expect
    .poll(() => first.page.$$eval('.KW_IM-digest-item .name', names => names.map(shown => shown.textContent)))
    .toSatisfy((names: string[]) => names.find(shown => /李四|邮包/.test(shown))?.includes(name) === true)

// Each case gives a name, which goes into the title and the closing message, and a content. In the
// first, the record's own `toString` is a number, so turning it into a string throws.
it.each([
  [
    'a record where a number belongs',
    card({ titleZone: { type: 0, title: '审批', statusSignetColor: { toString: 1 } } }),
  ],
  ['cells that span a million places', answer(`<table>${'<tr><td colspan=1000 rowspan=65534>'.repeat(400)}`)],
  ['marks that go on in each paragraph', answer(kindsOfBold + '<p>x'.repeat(2500))],
  [
    'a gap higher than what a browser can place',
    card({ contentZone: [{ type: 'gapView', data: { value: 10_000_000 } }] }),
  ],
  ['a chart with thousands of lines', chart(9000)],
  ['an endless word in a block of code', answer(`\`\`\`java\n${'a'.repeat(190_000)}\n\`\`\``)],
])(
  'shows the next message beside %s, and sends each text to whom the header names',
  async (kind, content) => {
    await first.open('邮包')
    say(content, 18)
    // that of the case before stands there, too
    say(`散会 ${kind}`)
    // where it can be pressed
    await (await first.row(`散会 ${kind}`)).click()
    await comesFirst('邮包')
    // Ends with 李四, so the next case has to open the group again and its message has to bring the
    // group back to the top.
    for (const name of ['李四', '邮包', '李四']) {
      await first.open(name)
      await first.send(`给${name}`)
      await first.hears(`给${name}`)
      await comesFirst(name)
    }
  },
)

it('bears whatever lies at the addresses that a colleague sends, and shows the next message', async () => {
  say('早')
  await first.open('邮包')
  for (const name of ['growing.svg', 'endless.png']) picture(address(name))
  for (const at of [1, 2]) picture(address(`wide.png?${at}`))
  for (const at of [1, 2, 3]) picture(address(`packed.png?${at}`))
  picture(`data:image/svg+xml;base64,${btoa(growing)}`)
  // No address at all, just 190,000 characters in the place of one.
  picture('中'.repeat(190_000))
  const completeContent = { enable: true, url: address('packed.json') }
  say({ content: '很长...', extend: JSON.stringify({ completeContent }) })
  for (const name of ['chart.svg', 'photo.png']) picture(address(name))
  say('午饭吃什么')
  await first.hears('午饭吃什么')
  await expect.poll(() => pictureWidths(first), patience).toEqual(shown)

  // Found by its address, which still contains the file's name.
  const [photo] = await first.page.$$('.KW_IM-message-item img.image[src*=photo]')
  await photo!.click({ button: 'right' })
  await first.page.locator('#contextMenuId ::-p-text(复制)').click()
  await until('the copy', async () => (await first.stage.look()).copiedPicture > 0)

  await first.stop()
  // The new client gets the same messages from the history and must come to the same widths.
  const again = await start()
  await again.open('邮包')
  say('面条')
  await again.hears('面条')
  await expect.poll(() => pictureWidths(again), patience).toEqual(shown)

  await again.open('李四')
  await again.open('邮包')
  // whatever else may end the page: it comes back without what was just opened
  const session = await again.page.createCDPSession()
  // Not awaited: the page that would answer is the one that crashes.
  session.send('Page.crash').catch(() => {})
  const isBack = () => again.page.evaluate(() => location.hash.startsWith('#/main/im/0/'))
  // Asking a crashed page fails, which counts as not back yet.
  await until('the page', () => isBack().catch(() => false))
  await again.open('邮包')

  // or leaves it half drawn: the next list has no place to stand
  await again.page.$eval('.message-area', list => list.remove())
  for (const name of ['李四', '邮包']) {
    await again.open(name)
    await again.send(`只给${name}`)
    // The name followed by a line break and the text must stand in the same entry of the list,
    // which shows that the text went to this chat and not to the other. The texts are handed over
    // as arguments, since the function runs in the page.
    await again.page.waitForFunction(
      (...texts) =>
        [...document.querySelectorAll<HTMLElement>('.KW_IM-digest-item')].some(({ innerText }) =>
          texts.every(text => innerText.includes(text)),
        ),
      {},
      `${name}\n`,
      `只给${name}`,
    )
  }
})
