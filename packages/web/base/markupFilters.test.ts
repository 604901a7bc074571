import { expect, it } from 'vitest'
import { drawingAddress } from '#constant/drawings'
import { ownMarkup, xssFilter } from '.'

it.each([
  ['no handler runs', '<b onclick="a()">甲</b><img src="x" onerror="a()">', '<b>甲</b><img src="x">'],
  ['nothing sounds', '甲<audio autoplay loop src="https://a.example/"></audio>', '甲'],
  ['nothing restyles the page', '<p class="a" style="position:fixed" id="b">甲</p>', '<p>甲</p>'],
  ['nothing is copied but what is seen', '<span data-text="乙" data-href="乙">甲</span>', '<span>甲</span>'],
  [
    'links wait for whoever shows them',
    '<a href="https://a.example/?a=1&amp;b=2" target="_top">甲</a>',
    '<a data-href="https://a.example/?a=1&amp;b=2">甲</a>',
  ],
  ['no program is started', '<a href="zeq://x">甲</a><a href="file:///etc/">乙</a>', '<a>甲</a><a>乙</a>'],
  [
    'what Markdown draws stays',
    '<ol start="3"><li><code>甲</code></li></ol>',
    '<ol start="3"><li><code>甲</code></li></ol>',
  ],
])('of markup from outside %s', (_case, markup, expected) => {
  expect(xssFilter(markup)).toBe(expected)
})

it('lets cells span others as far as a page can lay them out', () => {
  const table = (cells: string) => `<table><tbody><tr>${cells}</tr></tbody></table>`
  const written = table('<td colspan="3" rowspan="40">甲</td>'.repeat(20))
  expect(xssFilter(written)).toBe(written)
  const spans = xssFilter(table('<td colspan="90" rowspan="65534">甲</td>'.repeat(400)))
  expect(spans.match(/rowspan|colspan/g)?.length).toBeLessThan(112)
})

it('leaves the client its own marks', () => {
  const link = '<a data-href="https://a.example/" style="color: #588CE9;cursor:pointer">甲</a>'
  const markup = `${link}<img data-text="[微笑]" draggable="false" class="expression" src="app://a/b.png">`
  expect(ownMarkup(markup)).toBe(markup)
  expect(ownMarkup('<b class="a" onclick="a()">甲</b>')).toBe('<b class="a">甲</b>')
})

it('asks for the pictures of others where the page bears them', () => {
  const growing = btoa(`<svg xmlns="http://www.w3.org/2000/svg">${'<use href="#a"/>'.repeat(99)}</svg>`)
  const markup = xssFilter(
    `<img src="data:image/svg+xml;base64,${growing}"><img src="https://a.example/b.png">`,
  )
  expect(markup.match(/src="[^?"]*/g)).toEqual([
    `src="${drawingAddress.slice(0, -1)}`,
    'src="https://a.example/b.png',
  ])
})
