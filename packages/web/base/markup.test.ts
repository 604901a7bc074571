import { readdirSync, readFileSync } from 'node:fs'
import { join } from 'node:path'
import { babelParse, parse } from 'vue/compiler-sfc'
import { expect, it } from 'vitest'

interface Node {
  type: number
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

const templateOf = (source: string) => parse(source).descriptor.template?.ast as unknown as Node | undefined

it('passes all markup of all templates through the filter', () => {
  const faulty = templateOf(
    '<template><p><b v-html="a + xssFilter(b)" /><i v-html="xssFilter(a)" /></p></template>',
  )
  expect(unfilteredMarkup(faulty!)).toHaveLength(1)

  const root = join(import.meta.dirname, '../../..')
  const files = ['packages/web', 'app/renderer'].flatMap(folder =>
    readdirSync(join(root, folder), { recursive: true, encoding: 'utf8' })
      .filter(name => name.endsWith('.vue'))
      .map(name => `${folder}/${name}`),
  )
  expect(files).toContain('packages/web/base/components/loading/FsBlockLoading.vue')
  const found = files.flatMap(file => {
    const template = templateOf(readFileSync(join(root, file), 'utf8'))
    return template ? unfilteredMarkup(template).map(line => `${file}:${line}`) : []
  })
  expect(found).toEqual([])
})
