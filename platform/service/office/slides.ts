/*
 * Turns plain text into the bytes of a presentation. `writeSlides` cuts the text into slides,
 * `slide` builds the XML of one from a title box and a body box, and `joinParts` puts them
 * together with a presentation, a master, a layout and a theme. Parts refer to each other through
 * `uses`: the r:id values in the XML count its entries from one, so the order of these lists must
 * match them.
 */
import { type Part, joinParts, spaces, xmlText } from './parts'

/**
 * The theme's format scheme asks for at least three entries in each of its style lists, so one
 * plain entry is repeated.
 */
const three = (content: string) => content.repeat(3)
const fill = '<a:solidFill><a:schemeClr val="phClr"/></a:solidFill>'
/**
 * The order counts: the colour scheme lists its colours in this sequence, and `colourNames` skips
 * the first four by their place.
 */
const colours = {
  dk1: '1D2129',
  lt1: 'FFFFFF',
  dk2: '4E5969',
  lt2: 'F2F3F5',
  accent1: '2B66F6',
  accent2: '2B9088',
  accent3: 'C98F35',
  accent4: 'CF7147',
  accent5: '7A5AF8',
  accent6: '86909C',
  hlink: '2B66F6',
  folHlink: '7A5AF8',
}
const colourList = Object.entries(colours).map(
  ([name, value]) => `<a:${name}><a:srgbClr val="${value}"/></a:${name}>`,
)
const font = '<a:latin typeface="Calibri"/><a:ea typeface="微软雅黑"/><a:cs typeface=""/>'
const theme = `<a:theme ${spaces.slides} name="plain"><a:themeElements><a:clrScheme name="plain">${colourList.join('')}</a:clrScheme><a:fontScheme name="plain"><a:majorFont>${font}</a:majorFont><a:minorFont>${font}</a:minorFont></a:fontScheme><a:fmtScheme name="plain"><a:fillStyleLst>${three(fill)}</a:fillStyleLst><a:lnStyleLst>${three(`<a:ln w="9525">${fill}</a:ln>`)}</a:lnStyleLst><a:effectStyleLst>${three('<a:effectStyle><a:effectLst/></a:effectStyle>')}</a:effectStyleLst><a:bgFillStyleLst>${three(fill)}</a:bgFillStyleLst></a:fmtScheme></a:themeElements></a:theme>`

/** What stands on a slide. */
const tree = (shapes = '') =>
  `<p:cSld><p:spTree><p:nvGrpSpPr><p:cNvPr id="1" name=""/><p:cNvGrpSpPr/><p:nvPr/></p:nvGrpSpPr><p:grpSpPr/>${shapes}</p:spTree></p:cSld>`
const inherits = '<p:clrMapOvr><a:masterClrMapping/></p:clrMapOvr>'
/**
 * The two dark and two light colours are mapped to background and text by hand. The other eight
 * stand for themselves, as in accent1="accent1".
 */
const colourNames = `bg1="lt1" tx1="dk1" bg2="lt2" tx2="dk2" ${Object.keys(colours)
  .slice(4)
  .map(name => `${name}="${name}"`)
  .join(' ')}`

/**
 * Places and heights are in EMU, of which 12,700 make a point and 360,000 a centimetre.
 */
interface Look {
  id: number
  top: number
  height: number
  /** In hundredths of a point. */
  size: number
}
/**
 * Ids start at 2 because `tree` gives 1 to the group around the shapes. The title ends at
 * 1,500,000 and the text runs from 1,700,000 to 6,100,000, within the slide's height of 6,858,000.
 */
const looks: Record<'title' | 'text', Look> = {
  title: { id: 2, top: 600_000, height: 900_000, size: 3600 },
  text: { id: 3, top: 1_700_000, height: 4_400_000, size: 2000 },
}

const textBox = (lines: string[], { id, top, height, size }: Look) =>
  `<p:sp><p:nvSpPr><p:cNvPr id="${id}" name="${id}"/><p:cNvSpPr txBox="1"/><p:nvPr/></p:nvSpPr><p:spPr><a:xfrm><a:off x="900000" y="${top}"/><a:ext cx="10400000" cy="${height}"/></a:xfrm><a:prstGeom prst="rect"><a:avLst/></a:prstGeom></p:spPr><p:txBody><a:bodyPr wrap="square"/>${lines
    .map(line => `<a:p><a:r><a:rPr lang="zh-CN" sz="${size}"/><a:t>${xmlText(line)}</a:t></a:r></a:p>`)
    .join('')}</p:txBody></p:sp>`

const [master, layout] = ['ppt/slideMasters/slideMaster1.xml', 'ppt/slideLayouts/slideLayout1.xml']

function slide(text: string): Part {
  // "A\nb\nc" has the title "A" and the lines "b" and "c". A title alone gets no text box.
  const [title = '', ...lines] = text.split('\n')
  // somebody will want to write on an empty one
  const body = lines.length || !title ? textBox(lines.length ? lines : [''], looks.text) : ''
  return {
    type: 'presentationml.slide',
    content: `<p:sld ${spaces.slides}>${tree(textBox([title], looks.title) + body)}${inherits}</p:sld>`,
    uses: [['slideLayout', layout]],
  }
}

/** Empty lines part the slides. The first line of each is its title. */
export function writeSlides(text: string): Buffer {
  // Three line breaks in a row part slides once, just as two do. An empty text still gives one
  // slide, with both boxes empty.
  const slides = text
    .split(/\n{2,}/)
    .map((part, at) => [`ppt/slides/slide${at + 1}.xml`, slide(part)] as const)
  // Slide ids have to be 256 or more. The master takes rId1, so the second slide gets id 257 and
  // rId3.
  const ids = slides.map((_, at) => `<p:sldId id="${256 + at}" r:id="rId${at + 2}"/>`)
  return joinParts({
    'ppt/presentation.xml': {
      type: 'presentationml.presentation.main',
      content: `<p:presentation ${spaces.slides}><p:sldMasterIdLst><p:sldMasterId id="2147483648" r:id="rId1"/></p:sldMasterIdLst><p:sldIdLst>${ids.join('')}</p:sldIdLst><p:sldSz cx="12192000" cy="6858000"/><p:notesSz cx="6858000" cy="9144000"/></p:presentation>`,
      uses: [['slideMaster', master], ...slides.map(([path]) => ['slide', path] as [string, string])],
    },
    [master]: {
      type: 'presentationml.slideMaster',
      content: `<p:sldMaster ${spaces.slides}>${tree()}<p:clrMap ${colourNames}/><p:sldLayoutIdLst><p:sldLayoutId id="2147483649" r:id="rId1"/></p:sldLayoutIdLst></p:sldMaster>`,
      uses: [
        ['slideLayout', layout],
        ['theme', 'ppt/theme/theme1.xml'],
      ],
    },
    [layout]: {
      type: 'presentationml.slideLayout',
      content: `<p:sldLayout ${spaces.slides}>${tree()}${inherits}</p:sldLayout>`,
      uses: [['slideMaster', master]],
    },
    'ppt/theme/theme1.xml': { type: 'theme', content: theme },
    ...Object.fromEntries(slides),
  })
}
