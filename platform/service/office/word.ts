/*
 * Writes plain text as a word processor document of A4 pages, in which each line becomes a
 * paragraph and the first has the title's look.
 */
import { joinParts, spaces, xmlText } from './parts'

const font = '<w:rFonts w:ascii="Calibri" w:hAnsi="Calibri" w:eastAsia="微软雅黑"/>'
/**
 * Sizes count half points: 36 is 18 points, 22 is 11.
 */
const looks = { title: '<w:b/><w:sz w:val="36"/>', text: '<w:sz w:val="22"/>' }

/**
 * `map` hands over the line's place, and 0 picks the title's look.
 */
const paragraph = (line: string, at: number) =>
  `<w:p><w:pPr><w:spacing w:after="120"/></w:pPr><w:r><w:rPr>${font}${at ? looks.text : looks.title}</w:rPr><w:t xml:space="preserve">${xmlText(line)}</w:t></w:r></w:p>`

/** The first line is the title. An empty one has a line to write on, too. */
export const writeWord = (text: string): Buffer =>
  joinParts({
    'word/document.xml': {
      type: 'wordprocessingml.document.main',
      content: `<w:document ${spaces.word}><w:body>${(text || '\n').split('\n').map(paragraph).join('')}<w:sectPr><w:pgSz w:w="11906" w:h="16838"/><w:pgMar w:top="1440" w:right="1440" w:bottom="1440" w:left="1440" w:header="720" w:footer="720" w:gutter="0"/></w:sectPr></w:body></w:document>`,
    },
  })
