import { mkdtempSync, readFileSync, readdirSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterAll, expect, test } from 'vitest'
import { unzip } from '#main/files/archive'
import { writeDocument } from './index'

const folder = mkdtempSync(join(tmpdir(), 'office-'))
afterAll(() => rmSync(folder, { recursive: true, force: true }))

test.each([
  ['docx', 'word/document.xml', '预算 &#60;草案&#62; &#38; 说明'],
  ['xlsx', 'xl/worksheets/sheet1.xml', '<c><v>128</v></c>'],
  ['pptx', 'ppt/slides/slide2.xml', '第二页'],
])('a .%s is an archive whose parts are all there', async (ending, path, said) => {
  const { data } = writeDocument(`a.${ending}`, '预算 <草案> & 说明\n128\t\u0001号\n\n第二页\n')
  const [file, into] = [join(folder, `a.${ending}`), join(folder, ending)]
  writeFileSync(file, data)
  await unzip(file, into)
  const parts = (readdirSync(into, { recursive: true }) as string[]).filter(name => /\.\w+$/.test(name))
  const contents = new Map(parts.map(name => [name, readFileSync(join(into, name), 'utf8')]))
  expect(contents.get(path)).toContain(said)
  expect([...contents.values()].join('')).not.toContain('\u0001')

  const types = contents.get('[Content_Types].xml')!
  for (const [, named] of [...contents.values()].join('').matchAll(/ Target="\/(.+?)"/g)) {
    expect(parts).toContain(named)
    expect(types).toContain(`PartName="/${named}"`)
  }
})

test('a PDF finds its objects, and breaks long lines and long texts', () => {
  const { data } = writeDocument('a.pdf', `长文\n${`${'一二三四五六七八九十'.repeat(5)}\n`.repeat(40)}`)
  const file = data.toString('latin1')
  const table = file.slice(Number(/startxref\n(\d+)/.exec(file)![1]))
  const places = [...table.matchAll(/^(\d{10}) 00000 n/gm)]
  expect(table).toMatch(/^xref\n/)
  for (const [at, [, place]] of places.entries())
    expect(file.slice(Number(place))).toMatch(new RegExp(`^${at + 1} 0 obj\n`))
  expect(file.match(/\/Type\/Page\//g)).toHaveLength(3)
  const longest = Math.max(...[...file.matchAll(/<([0-9a-f]+)> Tj/g)].map(([, signs]) => signs!.length / 4))
  expect(longest * 11).toBeLessThanOrEqual(595 - 2 * 62)
})
