/*
 * Follows one member's unsent records through several sign-outs and a return, with a shell whose
 * sealing can be made to fail. Each stage builds on what the one before left in the store, so
 * their order matters. It checks that a failure loses nothing, that sealed content is unreadable,
 * and that newer writing wins over sealed.
 */
import { expect, test, vi } from 'vitest'
import { keptRecords } from './keptRecords'
import { ownRecords, sealRecords } from './sealedRecords'
import { fakeShell } from './testing/fakeShell'

test('who signs out leaves nothing to read, and finds his drafts and unsent messages when he is back', async () => {
  // The handlers look these functions up at each call, so replacing one later takes effect at
  // once.
  const shell = { sealing: btoa, unsealing: atob }
  const { korvane } = fakeShell({
    'seal-text': ({ text }) => shell.sealing(text),
    'unseal-text': ({ text }) => shell.unsealing(text),
  })
  vi.stubGlobal('korvane', korvane)
  // only a browser copies files
  vi.stubGlobal('structuredClone', <Value>(value: Value) => value)
  const picture = new File(['pixels'], '图.png', { type: 'image/png', lastModified: 7 })
  const draft = { type: 'chat', content: '明天的<报价>', images: { a: { file: { content: picture } } } }
  await ownRecords.put('draft', '1001', '1002', draft)
  await ownRecords.put('draft', '1001', '1003', { content: '旧的' })
  await ownRecords.put('message', '1001', 'm1', '{"content":"没发出"}')
  await ownRecords.put('upload', '1001', 'm2', { file: { name: '周报', tempZip: '/cache/a.zip' } })

  // the computer seals nothing for once
  shell.sealing = () => {
    throw new Error('locked')
  }
  await sealRecords('1001')
  // Sealing failed, so both drafts are still stored openly.
  expect(await ownRecords.all('draft', '1001')).toHaveProperty('size', 2)
  shell.sealing = btoa

  // the second time he leaves before anything of his was read
  for (const _ of [1, 2]) {
    await sealRecords('1001')
    const left = (await keptRecords.everything())!
    // One sealed record even after the second round, because signing out opens the old one before
    // sealing again. The zip paths stay legible beside it.
    expect(left).toMatchObject([{ tempZips: ['/cache/a.zip'] }])
    expect(JSON.stringify(left)).not.toMatch(/报价|没发出|周报/)
  }

  // the shell cannot open them for once
  const { unsealing } = shell
  shell.unsealing = () => {
    throw new Error('locked')
  }
  await ownRecords.all('draft', '1001')
  // Nothing is open to seal now; the record that could not be opened must be carried over
  // unchanged.
  await sealRecords('1001')
  shell.unsealing = unsealing

  // he writes on before the drafts are there
  await ownRecords.put('draft', '1001', '1003', { content: '新的' })
  // Both reads start together and share one unsealing.
  const [drafts, messages] = await Promise.all([
    ownRecords.all<typeof draft>('draft', '1001'),
    ownRecords.all('message', '1001'),
  ])
  expect(drafts.get('1003')).toEqual({ content: '新的' })
  expect(drafts.get('1002')).toMatchObject({ type: 'chat', content: '明天的<报价>' })
  const { content } = drafts.get('1002')!.images.a.file
  expect([content.name, content.lastModified, await content.text()]).toEqual(['图.png', 7, 'pixels'])
  expect([...messages]).toEqual([['m1', '{"content":"没发出"}']])
  // Two drafts, one message and one upload; the sealed record itself is gone.
  expect(await keptRecords.everything()).toHaveLength(4)
})
