import { joinParts, spaces, xmlText } from './parts'

/** The second look is that of the names above the columns. */
const styles = `<styleSheet ${spaces.sheet}><fonts count="2"><font><sz val="11"/><name val="Calibri"/></font><font><b/><sz val="11"/><name val="Calibri"/></font></fonts><fills count="2"><fill><patternFill patternType="none"/></fill><fill><patternFill patternType="gray125"/></fill></fills><borders count="1"><border/></borders><cellStyleXfs count="1"><xf/></cellStyleXfs><cellXfs count="2"><xf fontId="0" xfId="0"/><xf fontId="1" xfId="0" applyFont="1"/></cellXfs><cellStyles count="1"><cellStyle name="Normal" xfId="0" builtinId="0"/></cellStyles></styleSheet>`

/** A number that is written as it would be shown can be counted with. */
const cell = (text: string, row: number) =>
  text && String(Number(text)) === text
    ? `<c><v>${text}</v></c>`
    : `<c t="inlineStr" s="${row ? 0 : 1}"><is><t xml:space="preserve">${xmlText(text)}</t></is></c>`

/** In characters; those of Chinese take two places. */
const widthOf = (text = '') => text.replace(/[^ -~]/gu, '--').length

/** Lines are rows, tabs part their cells. The first row names the columns. */
export function writeSheet(text: string): Buffer {
  const rows = text.split('\n').map(line => line.split('\t'))
  const count = Math.max(...rows.map(({ length }) => length))
  const columns = Array.from({ length: count }, (_, at) => {
    const width = Math.min(60, Math.max(8, ...rows.map(row => widthOf(row[at]))) + 2)
    return `<col min="${at + 1}" max="${at + 1}" width="${width}" customWidth="1"/>`
  })
  const lines = rows.map((row, at) => `<row>${row.map(one => cell(one, at)).join('')}</row>`)
  return joinParts({
    'xl/workbook.xml': {
      type: 'spreadsheetml.sheet.main',
      content: `<workbook ${spaces.sheet}><sheets><sheet name="Sheet1" sheetId="1" r:id="rId1"/></sheets></workbook>`,
      uses: [
        ['worksheet', 'xl/worksheets/sheet1.xml'],
        ['styles', 'xl/styles.xml'],
      ],
    },
    'xl/worksheets/sheet1.xml': {
      type: 'spreadsheetml.worksheet',
      content: `<worksheet ${spaces.sheet}><cols>${columns.join('')}</cols><sheetData>${lines.join('')}</sheetData></worksheet>`,
    },
    'xl/styles.xml': { type: 'spreadsheetml.styles', content: styles },
  })
}
