import { expect, it, vi } from 'vitest'
import { deliver } from './deliver'
import { leaveInOrder } from './leaveInOrder'

vi.mock(import('./deliver'), () => ({ deliver: vi.fn() }))

it('sends each text in its turn, whatever becomes of the pictures of another', async () => {
  const write = (text: string, late?: Promise<never>) => {
    const content = [{ insert: text }]
    leaveInOrder(
      { conversation: { id: 'c', type: 'chat', entity: undefined }, content, text, atUser: {} },
      { content, late },
    )
  }
  vi.mocked(deliver).mockImplementationOnce(() => {
    throw new Error('no room')
  })
  write('一', Promise.reject(new Error('no picture')))
  write('二')
  write('三')
  await vi.waitFor(() => expect(deliver).toHaveBeenCalledTimes(3))
  expect(vi.mocked(deliver).mock.calls.map(([{ text }]) => text)).toEqual(['一', '二', '三'])
  write('四')
  expect(deliver).toHaveBeenCalledTimes(4)
})
