/*
 * Checks that writing, reading and changing office files agree with one another. Documents from
 * `writeDocument` are unpacked, read back and changed, while archives put together by hand show
 * how markup of other programs is treated. Several tests compare whole XML strings, so even a
 * harmless change of the markup makes them fail. The tests that need real files share one
 * temporary folder, which is removed at the end.
 */
import { mkdtempSync, readFileSync, readdirSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterAll, expect, test } from 'vitest'
import { unzip, zip as pack } from '#main/files/archive'
import { changeDocument } from './change'
import { writeDocument } from './index'
import { markupOf } from './markup'
import { readDocument } from './read'
import { spaces } from './parts'
import { openArchive } from './unzip'
import { zip } from './zip'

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
  // The recursive listing names folders too; those have no ending and drop out here.
  const parts = (readdirSync(into, { recursive: true }) as string[]).filter(name => /\.\w+$/.test(name))
  const contents = new Map(parts.map(name => [name, readFileSync(join(into, name), 'utf8')]))
  expect(contents.get(path)).toContain(said)
  expect([...contents.values()].join('')).not.toContain('\u0001')

  const types = contents.get('[Content_Types].xml')!
  // Each part that a relationship points to must be in the archive and have its type declared.
  for (const [, named] of [...contents.values()].join('').matchAll(/ Target="\/(.+?)"/g)) {
    expect(parts).toContain(named)
    expect(types).toContain(`PartName="/${named}"`)
  }
})

test('a PDF finds its objects, and breaks long lines and long texts', () => {
  const { data } = writeDocument('a.pdf', `长文\n${`${'一二三四五六七八九十'.repeat(5)}\n`.repeat(40)}`)
  // One character for each byte, so the places in the table can be used as string positions.
  const file = data.toString('latin1')
  const table = file.slice(Number(/startxref\n(\d+)/.exec(file)![1]))
  // The free entry at the top ends in f and is not matched, so index 0 is object 1.
  const places = [...table.matchAll(/^(\d{10}) 00000 n/gm)]
  expect(table).toMatch(/^xref\n/)
  for (const [at, [, place]] of places.entries())
    expect(file.slice(Number(place))).toMatch(new RegExp(`^${at + 1} 0 obj\n`))
  // The slash at the end keeps `/Type/Pages` out. Each of the 40 lines of 50 signs breaks in two;
  // 34 of these 80 fit below the title, 36 on the second page and 10 on the third.
  expect(file.match(/\/Type\/Page\//g)).toHaveLength(3)
  // Four hex digits are one sign. At size 11, 42 signs take 462 of the 471 points between the
  // margins.
  const longest = Math.max(...[...file.matchAll(/<([0-9a-f]+)> Tj/g)].map(([, signs]) => signs!.length / 4))
  expect(longest * 11).toBeLessThanOrEqual(595 - 2 * 62)
})

test.each(['docx', 'xlsx', 'pptx'])(
  'a .%s says what was written into it, also when it is packed anew',
  async ending => {
    // Ends without a line break, because `writeDocument` trims the end and the text could not come
    // back equal.
    const text = '预算 <草案> & 说明\n128\t号\n\n第二页'
    const name = `b.${ending}`
    const [into, again] = [join(folder, name), join(folder, `again.${ending}`)]
    // The archive needs another name, as `into` itself becomes the folder that it is unpacked to.
    writeFileSync(`${into}.zip`, writeDocument(name, text).data)
    await unzip(`${into}.zip`, into)
    await pack({ output: again, directorys: [{ path: into }] })
    const data = readFileSync(again)
    expect(readDocument(name, data)).toBe(text)
    // A zip has its directory at the end, so the cut archive is broken, and `readBy` answers with
    // undefined instead of throwing.
    expect(readDocument(name, data.subarray(0, 900))).toBeUndefined()
  },
)

test('reads documents of other programs, which keep their looks', () => {
  const cell = (run: string) => `<w:tc><w:tcPr/><w:p><w:r>${run}</w:r></w:p></w:tc>`
  const title =
    '<w:p w:id="1"><w:pPr><w:pStyle w:val="Heading1"/></w:pPr><w:r><w:t>名</w:t><w:br/><w:t>单</w:t></w:r></w:p>'
  const cells = cell('<w:t>张三</w:t>') + cell('<w:rPr><w:b/></w:rPr><w:t>研&amp;发</w:t>')
  const page = `<w:document>${title}<w:tbl><w:tr>${cells}</w:tr></w:tbl></w:document>`
  const list = zip({ 'word/document.xml': page })
  expect(readDocument('a.docx', list)).toBe('名\n单\n张三\t研&发')
  expect(markupOf('a.docx', list)).toBe(
    '<h1 data-at="0">名<br>单</h1><div class="markdown-table-wrap"><table><tr><td><p data-at="1">张三</p></td><td><p data-at="2"><b>研&#38;发</b></p></td></tr></table></div>',
  )

  // The `xf` in `cellStyleXfs` is a trap: counted along, it would shift the indexes, and `s="1"`
  // would no longer mean the look with format 164. The sheets are listed backwards to show that
  // their numbers set the order.
  const data = zip({
    'xl/styles.xml': `<styleSheet><numFmts><numFmt numFmtId="164" formatCode="yyyy&quot;年&quot;m"/></numFmts><cellStyleXfs><xf numFmtId="14"/></cellStyleXfs><cellXfs><xf numFmtId="0"/><xf numFmtId="164"/></cellXfs></styleSheet>`,
    'xl/sharedStrings.xml':
      '<sst><si><t>姓名</t><rPh><t>xm</t></rPh></si><si><r><t>张</t></r><r><t xml:space="preserve">三 </t></r></si></sst>',
    'xl/workbook.xml':
      '<workbook><sheets><sheet name="一"/><sheet name="空"/><sheet name="二 &amp; 三"/></sheets></workbook>',
    'xl/worksheets/sheet3.xml': '<row><c r="A1"><f>SUM(A1:A2)</f><v/></c></row>',
    'xl/worksheets/sheet2.xml': '<worksheet/>',
    'xl/worksheets/sheet1.xml': `<worksheet ${spaces.sheet}><cols><col min="1"/></cols><sheetData><row r="1"><c r="A1" t="s"><v>0</v></c><c r="B1" s="1"/><c r="D1" t="n" s="1"><v>46385</v></c></row><row r="2"/><row r="3"><c r="B3" t="s"><v>1</v></c><c r="C3"><f>1+1</f><v>2</v></c></row></sheetData></worksheet>`,
  })
  const text = readDocument('a.xlsx', data)
  // B1 is empty and C1 missing, yet both keep their tab. The phonetic "xm" is left out, and the
  // formula without a value appears itself.
  expect(text).toBe('姓名\t\t\t2026-12-29\n\n\t张三 \t2\n\f空\n\n\f二 & 三\n=SUM(A1:A2)')
})

test('what is changed online leaves the rest of a text as it was', () => {
  const line = (text: string) =>
    `<w:p><w:pPr><w:jc/></w:pPr><w:r><w:rPr><w:i/></w:rPr><w:t>${text}</w:t></w:r></w:p>`
  const picture = '<w:p><w:r><w:drawing/></w:r></w:p>'
  const cell = (text: string) => `<w:tc>${line(text)}</w:tc>`
  // The numbers are 0 for 一, 1 for the picture, 2 for 二, 3 for 三, 4 for 甲 and 5 for 乙.
  const body = `${line('一')}${picture}${line('二')}${line('三')}<w:tbl><w:tr>${cell('甲')}${cell('乙')}</w:tr></w:tbl>`
  const image = Buffer.from([0, 1, 2, 255])
  const data = zip({ 'word/document.xml': `<w:body>${body}</w:body>`, 'word/media/a.png': image })
  // 1, 3 and 4 are not named: the picture stays all the same, 三 disappears, and 甲 leaves an empty
  // paragraph because its cell needs one.
  const paragraphs = [
    { at: 0, text: '一' },
    { at: 2, text: '二 <b>' },
    { at: 2, text: '新\t行\n下' },
    { at: 5, text: '乙' },
  ]
  const parts = openArchive(changeDocument('a.docx', data, { paragraphs })!)
  const break_ = '</w:t><w:tab/><w:t xml:space="preserve">'
  // A rewritten paragraph keeps its `pPr` and `rPr`, but its text element now preserves blanks.
  const written = (text: string) => line(text).replace('<w:t>', '<w:t xml:space="preserve">')
  const [changed, added] = [
    written('二 &#60;b&#62;'),
    written(`新${break_}行${break_.replace('tab', 'br')}下`),
  ]
  expect(parts.get('word/document.xml')!().toString()).toBe(
    `<w:body>${line('一')}${picture}${changed}${added}<w:tbl><w:tr><w:tc>${written('')}</w:tc>${cell('乙')}</w:tr></w:tbl></w:body>`,
  )
  expect(parts.get('word/media/a.png')!()).toEqual(image)

  const { data: blank } = writeDocument('b.docx', '')
  // The first two texts both have number 0. So 正文 grows from the heading, yet must come out as a
  // plain paragraph.
  const filled = ['标题', '正文', ''].map((text, index) => ({ at: Number(index > 1), text }))
  expect(markupOf('b.docx', changeDocument('b.docx', blank, { paragraphs: filled })!)).toBe(
    '<h1 data-at="0">标题</h1><p data-at="1">正文</p><p data-at="2"></p>',
  )
})

test('what is changed online leaves the rest of a table as it was', () => {
  const rows =
    '<row r="2" spans="1:2" ht="20"><c r="A2" s="3"><v>1</v></c><c r="C2"><f>A2*2</f><v>2</v></c></row><row r="5"><c r="A5"/></row>'
  const types =
    '<Types><Override PartName="/xl/calcChain.xml"/><Override PartName="/xl/workbook.xml"/></Types>'
  const data = zip({
    '[Content_Types].xml': types,
    'xl/calcChain.xml': '<calcChain/>',
    'xl/worksheets/sheet1.xml': `<sheetData>${rows}</sheetData><mergeCells/>`,
  })
  // Row 0 is the one with `r="2"`. Row 2 is not there yet, so it follows row 5 as row 6, and
  // column 27 is AB.
  const cells = [
    { sheet: 0, row: 0, column: 0, text: '7' },
    { sheet: 0, row: 0, column: 1, text: '甲 & 乙' },
    { sheet: 0, row: 2, column: 27, text: '新' },
  ]
  const changed = changeDocument('a.xlsx', data, { cells })!
  const parts = openArchive(changed)
  // B2 lands between its neighbours, `ht` and the formula of C2 stay, and row 5 is untouched.
  expect(parts.get('xl/worksheets/sheet1.xml')!().toString()).toBe(
    '<sheetData><row r="2" ht="20"><c r="A2" s="3"><v>7</v></c><c r="B2" t="inlineStr"><is><t xml:space="preserve">甲 &#38; 乙</t></is></c><c r="C2"><f>A2*2</f><v>2</v></c></row><row r="5"><c r="A5"/></row><row r="6"><c r="AB6" t="inlineStr"><is><t xml:space="preserve">新</t></is></c></row></sheetData><mergeCells/>',
  )
  expect([parts.has('xl/calcChain.xml'), parts.get('[Content_Types].xml')!().toString()]).toEqual([
    false,
    '<Types><Override PartName="/xl/workbook.xml"/></Types>',
  ])
  const own = changeDocument('b.xlsx', writeDocument('b.xlsx', '甲\t乙\n1\t2').data, {
    cells: [{ sheet: 0, row: 1, column: 1, text: '3' }],
  })!
  expect(readDocument('b.xlsx', own)).toBe('甲\t乙\n1\t3')
})

test('a line is added to a slide, and another one loses its words', () => {
  const { data } = writeDocument('a.pptx', '甲\n一\n\n乙\n二')
  // 甲 and 一 are 0 and 1, 乙 and 二 are 2 and 3. As 3 is missing, 二 is emptied but its paragraph
  // stays, hence the line break at the end.
  const paragraphs = [0, 1, 1, 2].map((at, index) => ({ at, text: ['甲', '一', '新', '乙'][index]! }))
  expect(readDocument('a.pptx', changeDocument('a.pptx', data, { paragraphs })!)).toBe('甲\n一\n新\n\n乙\n')
})
