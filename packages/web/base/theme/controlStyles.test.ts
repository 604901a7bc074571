import { readFileSync, readdirSync } from 'node:fs'
import { join } from 'node:path'
import { expect, it } from 'vitest'

const packages = join(import.meta.dirname, '../../..')
const controls = join(packages, '../node_modules/element-plus/es/components')

/** Names of the controls that pages take from the library, as its folders have them: 'date-picker'. */
const usedControls = () =>
  readdirSync(packages, { recursive: true, encoding: 'utf8' })
    .filter(name => /\.(vue|ts)$/.test(name))
    .flatMap(name =>
      /import \{([^}]*)\} from 'element-plus'/.exec(readFileSync(join(packages, name), 'utf8')),
    )
    .flatMap(names => names?.match(/\bEl[A-Z]\w+/g) ?? [])
    .map(name =>
      name
        .slice(2)
        .replace(/\B[A-Z]/g, '-$&')
        .toLowerCase(),
    )

/** The style sheets of a control and of those that it is made of. */
function sheetsOf(control: string): string[] {
  const text = readFileSync(join(controls, control, 'style/css.mjs'), 'utf8')
  const parts = [...text.matchAll(/\.\.\/\.\.\/([\w-]+)\/style/g)].flatMap(([, part]) => sheetsOf(part!))
  const own = text.match(/element-plus\/theme-chalk\/[\w-]+\.css/g) ?? []
  return [...parts, ...own.filter(sheet => readFileSync(join(controls, '../../..', sheet), 'utf8'))]
}

it('has the styles of every control that pages use', () => {
  const given = readFileSync(join(import.meta.dirname, 'controlStyles.ts'), 'utf8')
  const wanted = new Set(usedControls().flatMap(sheetsOf))
  expect(wanted.size).toBeGreaterThan(5)
  expect([...wanted].filter(sheet => !given.includes(`'${sheet}'`))).toEqual([])
})
