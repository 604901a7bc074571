import { expect, test, vi } from 'vitest'
import { keptRecords } from '#common/keptRecords'
import { fakeShell } from '#common/testing/fakeShell'
import { sealDrafts, unsealDrafts } from './sealedDrafts'

test('who signs out leaves nothing to read, and finds his drafts again when he is back', async () => {
  const { korvane } = fakeShell({
    'seal-text': ({ text }) => btoa(text),
    'unseal-text': ({ text }) => atob(text),
  })
  vi.stubGlobal('korvane', korvane)
  // only a browser copies files
  vi.stubGlobal('structuredClone', <Value>(value: Value) => value)
  const picture = new File(['pixels'], '图.png', { type: 'image/png', lastModified: 7 })
  const draft = { type: 'chat', content: '明天的<报价>', images: { a: { file: { content: picture } } } }
  await keptRecords.put('draft', '1001', '1002', draft)
  await keptRecords.put('draft', '1001', '1003', { content: '旧的' })
  await keptRecords.put('message', '1001', 'm1', { content: '没发出' })

  await sealDrafts('1001')
  const left = (await keptRecords.everything())!
  expect(left).toHaveLength(1)
  expect(JSON.stringify(left)).not.toContain('报价')

  // he writes on before the drafts are there
  await keptRecords.put('draft', '1001', '1003', { content: '新的' })
  await unsealDrafts('1001')
  const found = await keptRecords.all<typeof draft>('draft', '1001')
  expect(found.get('1003')).toEqual({ content: '新的' })
  expect(found.get('1002')).toMatchObject({ type: 'chat', content: '明天的<报价>' })
  const { content } = found.get('1002')!.images.a.file
  expect([content.name, content.lastModified, await content.text()]).toEqual(['图.png', 7, 'pixels'])
  expect(await keptRecords.everything()).toHaveLength(2)
})
