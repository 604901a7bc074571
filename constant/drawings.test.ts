import { expect, it } from 'vitest'
import { isPlainDrawing } from './drawings'

const svg = (content: string, head = '') => `${head}<svg xmlns="http://www.w3.org/2000/svg">${content}</svg>`
const levels = (count: number, one: (at: number) => string) =>
  Array.from({ length: count }, (_, at) => one(at)).join('')

it.each([
  [
    'an icon as drawing programs write it',
    svg(
      '<!-- made by hand --><title>Mail</title><defs><linearGradient id="a"><stop offset="0" stop-color="#f00"/></linearGradient>' +
        '<clipPath id="b"><rect width="24" height="24" fill="white"/></clipPath></defs>' +
        '<g clip-path="url(#b)"><path fill="url(#a)" d="M3 3h18v18z"/></g>',
      '<?xml version="1.0" encoding="UTF-8"?>\n<!DOCTYPE svg PUBLIC "-//W3C//DTD SVG 1.1//EN" "http://www.w3.org/Graphics/SVG/1.1/DTD/svg11.dtd">\n',
    ),
    true,
  ],
  ['one with classes', svg('<style>.a{fill:#fff}</style><path class="a" d="M3 3h18v18z"/>'), true],
  [
    'one with colours by classes, as drawing programs export it',
    svg(
      '<defs><style>.a{fill:url(#b)}.c{fill:url("#d")}</style><linearGradient id="b"/><linearGradient id="d" href="#b"/></defs><path class="a" d="M3 3h18v18z"/>',
    ),
    true,
  ],
  [
    'many colours',
    svg(levels(40, at => `<radialGradient id="a${at}"/><path fill="url(#a${at})" d="M0 0h9v9z"/>`)),
    true,
  ],
  ['one that shows its parts again', svg('<g id="a"><path d="M0 0h9"/></g><use href="#a" x="9"/>'), true],
  [
    'parts that hold each other',
    svg(levels(8, at => `<g id="a${at + 1}">${`<use href="#a${at}"/>`.repeat(9)}</g>`)),
    false,
  ],
  [
    'masks by a style',
    svg(`<style>*{mask:url(#a)}</style><mask id="a">${'<rect width="9" height="9"/>'.repeat(99)}</mask>`),
    false,
  ],
  ['parts without end', svg('<g opacity=".5">'.repeat(5000) + '</g>'.repeat(5000)), false],
  ['dashes', svg('<path stroke-dasharray=".01" d="M0 0h9999999"/>'), false],
  [
    'dashes in other letters',
    svg('<style>path{stroke-d\\61sharray:.01}</style><path d="M0 0h9999999"/>'),
    false,
  ],
  ['a filter', svg('<g style="filter:blur(99px)"><path d="M0 0h9"/></g>'), false],
  ['a page', svg('<foreignObject/>'), false],
  ['a picture', svg('<image href="data:image/svg+xml,"/>'), false],
  ['a picture that names its language', svg('<a:image href="data:image/svg+xml,"/>'), false],
  [
    'dashes by the name of a sign',
    svg(
      '<path style="stroke-&bsol;64 asharray:.01"/>',
      '<!DOCTYPE svg PUBLIC "-//W3C//DTD XHTML 1.0 Strict//EN" "x">',
    ),
    false,
  ],
  ['a picture behind it', svg('<style>svg{background:url( "data:image/svg+xml,")}</style>'), false],
  [
    'a picture behind it, in other words',
    svg('<style>svg{background:image-set("data:image/svg+xml,")}</style>'),
    false,
  ],
  ['parts under other names', svg('&a;', '<!DOCTYPE svg [<!ENTITY a "<rect/>">]>'), false],
  ['a sheet of its own', svg('<path/>', '<?xml-stylesheet href="data:text/css,"?>'), false],
  ['letters of two bytes', Buffer.from(svg('<path/>'), 'utf16le').toString(), false],
])('finds out whether any page bears an SVG: %s', (_what, text, isPlain) => {
  expect(isPlainDrawing(text)).toBe(isPlain)
})
