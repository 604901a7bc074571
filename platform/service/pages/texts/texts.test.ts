/*
 * Gathers Chinese texts from the service's scripts, its application and category names and its
 * form fields, and looks each one up in both translated languages. Scripts are read as plain text,
 * so a text counts when it stands as a quoted literal in t(…) or as the second argument of a new
 * Refusal.
 */
import { readFileSync, readdirSync } from 'node:fs'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { appCategories, applications } from '../../company/applications'
import { ownTenant } from '../../company/tenantOf'
import { journals } from '../../segments/applications/journals'
import { forms } from '../../segments/approvals/forms'
import { textsFor } from './index'

const service = join(import.meta.dirname, '../..')
const scripts = readdirSync(service, { recursive: true, encoding: 'utf8' })
  .filter(path => /\.[jt]s$/.test(path))
  .map(path => readFileSync(join(service, path), 'utf8'))
  // others bring their own along
  .filter(code => !code.includes('const texts = {'))

const fields = Object.values({ ...forms, ...journals }).flatMap(form => form.fields)
const used = [
  ...applications('').map(({ serviceName }) => serviceName),
  ...appCategories('', ownTenant).map(({ name }) => name),
  ...scripts.flatMap(code =>
    [...code.matchAll(/(?:\bt\(|new Refusal\(\s*[\w.]+,\s*)'([^']*[一-龥][^']*)'/g)].map(([, text]) => text!),
  ),
  ...fields.flatMap(({ name, options = [] }) => [name, ...options]),
]

test.each(['en_US', 'zh_TW'])('no text of the company’s pages is missing in %s', code => {
  const { texts } = textsFor(code)
  // Without this, a search that finds nothing would pass the next check with an empty list.
  expect(used.length).toBeGreaterThan(20)
  expect([...new Set(used)].filter(text => !texts[text])).toEqual([])
})
