import { readdirSync, readFileSync } from 'node:fs'
import { join } from 'node:path'
import { babelParse, parse } from 'vue/compiler-sfc'
import { expect, it } from 'vitest'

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
  return callee.type === 'Identifier' && callee.name === 'xssFilter'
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

function inAllTemplates(faultyLines: (template: Node) => number[]): string[] {
  const root = join(import.meta.dirname, '../../..')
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

it('passes all markup of all templates through the filter', () => {
  const faulty = templateOf(
    '<template><p><b v-html="a + xssFilter(b)" /><i v-html="xssFilter(a)" /></p></template>',
  )
  expect(unfilteredMarkup(faulty!)).toHaveLength(1)

  expect(inAllTemplates(unfilteredMarkup)).toEqual([])
})

it('leaves Enter and the space bar to the buttons that have a tip', () => {
  const faulty = templateOf('<template><p><ElTooltip><button /></ElTooltip></p></template>')
  expect(keyTakingTips(faulty!)).toHaveLength(1)
  expect(inAllTemplates(keyTakingTips)).toEqual([])
})
