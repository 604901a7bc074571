import { expect, it } from 'vitest'
import { loadTable, mergeLanguagePack } from './index'
import langResourceUidMap from './langResourceUidMap'

const identifiers = Object.entries(langResourceUidMap)
const textsOf = async (code: string) => {
  const { id, alias, ...texts } = (await loadTable(code))!
  return { names: [id, alias], texts }
}
const placeholders = (text: string) => (text.match(/<%=\w+%>/g) ?? []).sort()

it.each([
  ['zh_CN', 'zhs'],
  ['zh_TW', 'zht'],
  ['en_US', 'en'],
])('has every text in %s, with the places that its callers fill', async (code, id) => {
  const { names, texts } = await textsOf(code)
  expect(names).toEqual([id, code])
  expect(Object.keys(texts).sort()).toEqual(identifiers.map(([text]) => text).sort())
  for (const [source, text] of Object.entries(texts)) {
    expect({ source, holds: placeholders(text) }).toEqual({ source, holds: placeholders(source) })
    expect({ source, isEmpty: !text.trim() }).toEqual({ source, isEmpty: false })
  }
})

it('knows each text by an identifier of its own', () => {
  const values = identifiers.map(([, identifier]) => identifier)
  expect(new Set(values).size).toBe(values.length)
  expect(values.filter(value => !/^UID:P_XTPC-FE_[0-9A-F]{16}$/.test(value))).toEqual([])
})

it('takes the texts of a pack, and the built-in ones where it has none', async () => {
  const english = (await loadTable('en_US'))!
  const [follow, print] = [langResourceUidMap['跟随系统']!, langResourceUidMap['打印']!]
  const names = { id: 'fr_FR', alias: 'fr_FR' }
  const pack = { [follow]: 'Automatique', [print]: '', 'UID:P_XTPC-FE_0': 'unknown' }
  const merged = await mergeLanguagePack(pack, names, english)
  expect(merged).toMatchObject({ ...names, 跟随系统: 'Automatique', 打印: 'Print' })
  expect(Object.values(merged)).not.toContain('unknown')
  expect(Object.keys(merged)).toHaveLength(identifiers.length + 2)
  expect(await mergeLanguagePack(pack, names, {})).toEqual({ ...names, 跟随系统: 'Automatique' })
})
