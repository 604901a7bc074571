import { randomBytes } from 'node:crypto'
import { readdirSync, readFileSync } from 'node:fs'
import { join } from 'node:path'
import { babelParse, parse } from 'vue/compiler-sfc'
import { expect, it } from 'vitest'
import { refusals } from '#constant/upgrade'
import { downloadLabels } from '#common/browserDownloads'
import langResourceUidMap from '#locales/langResourceUidMap'

interface Node {
  type: number
  tag?: string
  props?: { name: string; rawName?: string; exp?: { content: string }; arg?: { content: string } }[]
  children?: Node[]
  loc: { start: { line: number } }
}

function isFiltered(expression: string) {
  const statement = babelParse(`(${expression})`, { plugins: ['typescript'] }).program.body[0]
  if (statement?.type !== 'ExpressionStatement' || statement.expression.type !== 'CallExpression')
    return false
  const { callee } = statement.expression
  return callee.type === 'Identifier' && ['xssFilter', 'ownMarkup'].includes(callee.name)
}

/** Lines of a template that put markup into the page without the filter. */
function unfilteredMarkup(node: Node): number[] {
  const shown = (node.props ?? []).filter(
    ({ name, arg }) => name === 'html' || /^(inner|outer)html$/i.test(arg?.content ?? ''),
  )
  const unsafe = shown.some(({ exp }) => !isFiltered(exp?.content ?? '""'))
  return [...(unsafe ? [node.loc.start.line] : []), ...(node.children ?? []).flatMap(unfilteredMarkup)]
}

/** Lines with a tip of the control library that opens with Enter and the space bar, and keeps them from what it wraps. */
function keyTakingTips({ tag, props = [], children = [], loc }: Node): number[] {
  const takesKeys =
    tag === 'ElTooltip' && children.length && !props.some(({ arg }) => arg?.content === 'trigger-keys')
  return [...(takesKeys ? [loc.start.line] : []), ...children.flatMap(keyTakingTips)]
}

const templateOf = (source: string) => parse(source).descriptor.template?.ast as unknown as Node | undefined

const root = join(import.meta.dirname, '../../..')

function inAllTemplates(faultyLines: (template: Node) => number[]): string[] {
  const files = ['packages/web', 'app/renderer'].flatMap(folder =>
    readdirSync(join(root, folder), { recursive: true, encoding: 'utf8' })
      .filter(name => name.endsWith('.vue'))
      .map(name => `${folder}/${name}`),
  )
  expect(files).toContain('packages/web/base/components/loading/FsBlockLoading.vue')
  return files.flatMap(file => {
    const template = templateOf(readFileSync(join(root, file), 'utf8'))
    return template ? faultyLines(template).map(line => `${file}:${line}`) : []
  })
}

it('passes all markup of all templates through a filter', () => {
  const faulty = templateOf(
    '<template><p><b v-html="a + xssFilter(b)" /><i v-html="xssFilter(a)" /><u v-html="ownMarkup(a)" /></p></template>',
  )
  expect(unfilteredMarkup(faulty!)).toHaveLength(1)

  expect(inAllTemplates(unfilteredMarkup)).toEqual([])
})

it('leaves Enter and the space bar to the buttons that have a tip', () => {
  const faulty = templateOf('<template><p><ElTooltip><button /></ElTooltip></p></template>')
  expect(keyTakingTips(faulty!)).toHaveLength(1)
  expect(inAllTemplates(keyTakingTips)).toEqual([])
})

/** The texts that code looks up in the language table. */
const lookedUp = (source: string) =>
  [...source.matchAll(/\b(?:getL|l)ang\(((?:'[^'\n]*'|[^'(),])*)/g)].flatMap(([, argument = '']) =>
    [...argument.matchAll(/'([^']*\p{Script=Han}[^']*)'/gu)].map(([, text]) => text!),
  )

it('has every text that is looked up in the tables of all languages', () => {
  expect(lookedUp("lang('甲'); getLang(isOn ? '乙（1）' : '丙', { name: '丁' })")).toEqual([
    '甲',
    '乙（1）',
    '丙',
  ])

  const missing = new Map<string, string>()
  // Looked up by name.
  for (const [file, texts] of Object.entries({
    'packages/common/browserDownloads.ts': downloadLabels,
    'constant/upgrade.ts': refusals,
  })) {
    for (const text of Object.values(texts)) {
      if (!Object.hasOwn(langResourceUidMap, text)) missing.set(text, file)
    }
  }
  for (const folder of ['packages', 'persistent_src', 'app']) {
    for (const name of readdirSync(join(root, folder), { recursive: true, encoding: 'utf8' })) {
      if (!/\.(ts|vue)$/.test(name) || /\.test\.ts$|\/(testing|sample)\//.test(name)) continue
      const file = `${folder}/${name}`
      for (const text of lookedUp(readFileSync(join(root, file), 'utf8'))) {
        if (!Object.hasOwn(langResourceUidMap, text)) missing.set(text, file)
      }
    }
  }
  const lines = [...missing].map(([text, file]) => {
    const identifier = `UID:P_XTPC-FE_${randomBytes(8).toString('hex').toUpperCase()}`
    return `
${file} looks up a text that no language has. Add it to packages/locales, beside the texts of its screen:
  en_US.ts               '${text}': '(in English)',
  zh_TW.ts               '${text}': '(in Traditional Chinese)',
  langResourceUidMap.ts  '${text}': '${identifier}',`
  })
  expect(lines.join('\n')).toBe('')
})
