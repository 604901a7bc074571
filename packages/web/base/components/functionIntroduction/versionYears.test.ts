import { expect, it } from 'vitest'
import { groupByYear, notesIn } from './versionYears'

it('puts the notes of each year together, the newest year first, and shows them in the page’s language', () => {
  const version = (vercode: string, created: string | number) => ({
    vercode,
    created,
    zhDesc: '中',
    enDesc: 'en',
  })
  const [may2024, june2024] = [new Date(2024, 4, 1).getTime(), new Date(2024, 5, 1).getTime()]
  const years = groupByYear([
    version('1', new Date(2023, 0, 1).getTime()),
    version('3', june2024),
    version('2', String(may2024 / 1000)),
    version('0', ''),
  ])
  expect(years.map(({ year, versions }) => [year, ...versions.map(({ time }) => time)])).toEqual([
    ['2024', '2024-06-01', '2024-05-01'],
    ['2023', '2023-01-01'],
  ])
  const [notes] = years[0]!.versions
  expect(['en_US', 'zh_TW', 'zh_CN', undefined].map(alias => notesIn(notes!, alias))).toEqual([
    'en',
    '中',
    '中',
    '中',
  ])
})
