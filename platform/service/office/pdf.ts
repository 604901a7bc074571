/** In points: a sheet of A4. */
const sheet = { width: 595, height: 842, margin: 62 }
const looks = { title: { size: 18, step: 34 }, text: { size: 11, step: 20 } }

/** Signs of Latin are half as wide as those of Chinese. */
const widthOf = (text: string) => text.replace(/[^ -~]/gu, '--').length / 2

/** Breaks between words, and between any signs of Chinese. */
function wrap(line: string, size: number): string[] {
  const room = (sheet.width - 2 * sheet.margin) / size
  const lines = ['']
  for (const word of line.match(/[!-~]+|./gu) ?? []) {
    if (widthOf(lines.at(-1)! + word) > room) lines.push('')
    lines[lines.length - 1] += word
  }
  return lines
}

const hex = (text: string) => Buffer.from(text, 'utf16le').swap16().toString('hex')

/** What is drawn on each page. The first line is the title. */
function drawPages(text: string): string[] {
  const pages: string[] = []
  let top = 0
  for (const [at, line] of text.split('\n').entries()) {
    const { size, step } = at ? looks.text : looks.title
    for (const part of wrap(line, size)) {
      if (!pages.length || top < sheet.margin) {
        pages.push('')
        top = sheet.height - sheet.margin - size
      }
      pages[pages.length - 1] += `BT /F1 ${size} Tf ${sheet.margin} ${top} Td <${hex(part)}> Tj ET\n`
      top -= step
    }
  }
  return pages
}

const firstPage = 6

/** Its font is one that every reader brings along for Chinese, so that none lies in the file. */
export function writePdf(text: string): Buffer {
  const pages = drawPages(text)
  const objects = [
    '<</Type/Catalog/Pages 2 0 R>>',
    `<</Type/Pages/Count ${pages.length}/Kids[${pages.map((_, at) => `${firstPage + 2 * at} 0 R`).join(' ')}]>>`,
    '<</Type/Font/Subtype/Type0/BaseFont/STSong-Light/Encoding/UniGB-UCS2-H/DescendantFonts[4 0 R]>>',
    '<</Type/Font/Subtype/CIDFontType0/BaseFont/STSong-Light/CIDSystemInfo<</Registry(Adobe)/Ordering(GB1)/Supplement 4>>/FontDescriptor 5 0 R/DW 1000/W[1 95 500]>>',
    '<</Type/FontDescriptor/FontName/STSong-Light/Flags 6/FontBBox[-25 -254 1000 880]/ItalicAngle 0/Ascent 880/Descent -120/CapHeight 880/StemV 93>>',
    ...pages.flatMap((content, at) => [
      `<</Type/Page/Parent 2 0 R/MediaBox[0 0 ${sheet.width} ${sheet.height}]/Resources<</Font<</F1 3 0 R>>>>/Contents ${firstPage + 2 * at + 1} 0 R>>`,
      `<</Length ${content.length}>>\nstream\n${content}endstream`,
    ]),
  ]
  let file = '%PDF-1.4\n'
  const places = objects.map((object, at) => {
    const place = file.length
    file += `${at + 1} 0 obj\n${object}\nendobj\n`
    return `${String(place).padStart(10, '0')} 00000 n \n`
  })
  const count = objects.length + 1
  const table = `xref\n0 ${count}\n0000000000 65535 f \n${places.join('')}`
  return Buffer.from(
    `${file}${table}trailer\n<</Size ${count}/Root 1 0 R>>\nstartxref\n${file.length}\n%%EOF\n`,
  )
}
