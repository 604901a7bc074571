import { expect, it } from 'vitest'
import { downloadLabels, type DownloadRecord } from '#common/browserDownloads'
import { describe, sizeText } from './recordTexts'

it('writes sizes', () => {
  const cases = {
    0: '0 B',
    1023: '1023 B',
    1024: '1 KB',
    1536: '2 KB',
    1048575: '1024 KB',
    1572864: '1.5 MB',
    10485760: '10 MB',
    1099511627776: '1.0 TB',
  }
  expect(Object.keys(cases).map(sizeText)).toEqual(Object.values(cases))
  expect(sizeText('many')).toBe('0 B')
})

it('says how a download stands', () => {
  const said = (record: Partial<DownloadRecord>) => {
    const all = { url: 'https://a.example/b', total: 2048, received: 1024, ...record } as DownloadRecord
    const { detail, host, isOpenable, isLost, percentage } = describe(all, downloadLabels)
    return [detail, host, isOpenable, isLost, percentage]
  }
  expect(said({ state: 'completed' })).toEqual(['2 KB', 'a.example', true, false, 50])
  expect(said({ state: 'completed', exists: false })).toEqual(['已删除', 'a.example', false, true, 50])
  expect(said({ state: 'interrupted', url: 'no address' })).toEqual([
    '下载失败',
    'no address',
    false,
    true,
    50,
  ])
  expect(said({ state: 'cancelled', url: '' })).toEqual(['已取消', '', false, true, 50])
  expect(said({ state: 'progressing' })[0]).toBe('1 KB / 2 KB')
  expect(said({ state: 'progressing', total: 0 })).toEqual(['1 KB', '', false, false, undefined])
})
