import { readFileSync } from 'node:fs'
import { createRequire } from 'node:module'
import { dirname, join } from 'node:path'
import type { Plugin } from 'vite'
import { icons } from './table.ts'

const drawings = join(dirname(createRequire(import.meta.url).resolve('@tabler/icons/package.json')), 'icons')

interface Drawing {
  attributes: string
  shapes: string
}

function readDrawing(name: string): Drawing {
  const filled = name.startsWith('filled/')
  const source = readFileSync(join(drawings, filled ? `${name}.svg` : `outline/${name}.svg`), 'utf8')
  const shapes = source
    .slice(source.indexOf('>') + 1, source.lastIndexOf('</svg>'))
    .replace(/<path stroke="none" d="M0 0h24v24H0z" fill="none"\s*\/>/, '')
    .replace(/\s+/g, ' ')
    .trim()
  const attributes = filled
    ? 'viewBox="0 0 24 24" fill="currentColor"'
    : 'viewBox="0 0 24 24" fill="none" stroke="currentColor" stroke-width="1.6" stroke-linecap="round" stroke-linejoin="round"'
  return { attributes, shapes }
}

const entries = () => Object.entries(icons).map(([name, file]) => ({ name, ...readDrawing(file) }))

/** One class for each icon: a mask in the text colour, as large as the font. No specificity, so that any rule wins. */
function styleSheet() {
  const masks = entries().map(({ name, attributes, shapes }) => {
    const picture = `<svg xmlns="http://www.w3.org/2000/svg" ${attributes}>${shapes}</svg>`
    return `:where(.${name}){--icon:url("data:image/svg+xml,${encodeURIComponent(picture)}")}`
  })
  const names = Object.keys(icons).map(name => `.${name}`)
  return `:where(${names.join()}){display:inline-block;flex:none;width:1em;height:1em;background:currentColor;mask:var(--icon) center/100% no-repeat}\n${masks.join('\n')}`
}

/** One symbol for each icon, for `<use href="#icon-…">`. */
export const sprite = () =>
  entries()
    .map(({ name, attributes, shapes }) => `<symbol id="${name}" ${attributes}>${shapes}</symbol>`)
    .join('')

const styleSheetId = 'virtual:icons.css'

/** Makes the icons' classes from the table, and puts their sprite into each page, which reads it while its scripts load. */
export const iconsPlugin = (): Plugin => ({
  name: 'icons',
  resolveId: id => (id === styleSheetId ? `\0${id}` : undefined),
  load: id => (id === `\0${styleSheetId}` ? styleSheet() : undefined),
  transformIndexHtml: () => [
    {
      tag: 'svg',
      attrs: { 'aria-hidden': 'true', style: 'display:none' },
      children: sprite(),
      injectTo: 'body-prepend',
    },
  ],
})
