import { mount } from '@vue/test-utils'
import { expect, test, vi } from 'vitest'
import { pageActions } from '#common/pageActions'
import { fakeShell } from '#common/testing/fakeShell'
import MarkdownText from './MarkdownText.vue'

const draw = (text: string) => mount(MarkdownText, { attachTo: document.body, props: { text } })

test('addresses are links as they were written, and lead to the web alone', async () => {
  const opened = vi.fn()
  pageActions.openLink.ownedBy(() => Promise.resolve(opened))
  const view = draw(
    '见 https://a.example/x--y...(c)/ 和 <a href="java&#10;script:alert(1)">一</a>\n\n[二](ftp://b.example/) ![](file:///etc/passwd)',
  )
  const links = view.findAll('a')
  expect(links.map(link => link.attributes('data-href'))).toEqual([
    'https://a.example/x--y...',
    undefined,
    undefined,
  ])
  expect(view.find('img[src]').exists()).toBe(false)
  await links[0]!.trigger('click')
  await vi.waitFor(() => expect(opened).toHaveBeenCalled())
  expect(opened.mock.calls[0]![0]).toMatchObject({ url: 'https://a.example/x--y...', use: 'systemBrowser' })
})

test('each code block is copied as it was written, and nothing from outside poses as one', async () => {
  const copied = vi.fn()
  vi.stubGlobal('korvane', fakeShell({ 'clipboard-writeText': copied }).korvane)
  const view = draw(
    '```ts\nconst a = "<b>"\n```\n\n```\n  zwei\n\n```\n\n' +
      '<div class="markdown-code-block__header" data-block="code" data-code-block-id="0"><button>复制</button></div>',
  )
  const buttons = view.findAll('button')
  expect(buttons).toHaveLength(2)
  await buttons[1]!.trigger('click')
  await buttons[0]!.trigger('click')
  expect(copied.mock.calls.map(([given]) => given.text)).toEqual(['  zwei\n\n', 'const a = "<b>"\n'])

  const long = 'drei\n'.repeat(5000)
  await draw(`\`\`\`\n${long}\`\`\``).get('[title=复制]').trigger('click')
  expect(copied.mock.lastCall![0].text).toBe(long)
})

test('a block that only the page of the agent can show is replaced', () => {
  const view = draw('前\n\n```echarts\n{"a":1}\n```\n\n后')
  expect(view.text()).toMatch(/^前\s*暂不支持展示该消息格式\s*后$/)
})

test('of an answer without end the beginning is drawn, and more when the user asks', async () => {
  const view = draw('- 第一点\n'.repeat(6000))
  const points = () => view.findAll('li').length
  const begun = points()
  expect(begun).toBeLessThan(4000)
  await view.get('button').trigger('click')
  expect(points()).toBeGreaterThan(begun)
  expect(view.find('button').exists()).toBe(false)
})

test('a picture is drawn as a whole, however long its address', () => {
  const address = `data:image/png;base64,${'A'.repeat(30_000)}`
  const view = draw(`甲\n\n![图](${address})\n\n乙`)
  expect([view.get('img').attributes('src'), view.text(), view.find('button').exists()]).toEqual([
    address,
    expect.stringMatching(/^甲\s*乙$/),
    false,
  ])
})

test.each([
  ['more cells than it names', `${'|a'.repeat(300)}\n${'|-'.repeat(300)}\n${'|1\n'.repeat(300)}`],
  ['marks in each other without end', '<b><i><u>'.repeat(50)],
])('a text with %s is shown as it was written', (_, text) => {
  const view = draw(text)
  expect(view.text().replaceAll('\n', '')).toBe(text.replaceAll('\n', ''))
  expect(view.findAll('td, b')).toEqual([])
})

test('the columns of a table stand as the text says', () => {
  const cells = draw('| a | b |\n| :-: | --- |\n| 1 | 2 |').findAll('td')
  expect(cells.map(cell => cell.attributes('align'))).toEqual(['center', undefined])
})
