/*
 * Checks that a section's folded state outlives the instance that set it, using a database opened
 * anew for each test.
 */
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { connectDatabase } from '#im/database'
import { openDatabase } from '#im/database/testing/openDatabase'
import { useExpandState } from './expandState'

let file: ReturnType<typeof openDatabase>
beforeEach(() => {
  file = openDatabase()
  connectDatabase(file.host)
})
afterEach(() => file.close())

it('finds a section as the user has left it', async () => {
  const content = () => ({ scrollHeight: 320 }) as HTMLElement
  const section = useExpandState('at_expand', content)
  expect(section.maxHeight.value).toBe(6000)
  section.expandAction()
  expect(section.maxHeight.value).toBe(0)
  // The state is stored asynchronously. Without waiting for the row, the second instance could
  // read before it exists.
  await vi.waitFor(() =>
    expect(file.rows("SELECT value FROM cache WHERE keyword = 'at_expand'")).toEqual([{ value: '1' }]),
  )

  // A second instance stands for a later visit: it starts folded from the stored value, then
  // unfolds to the content's scrollHeight of 320.
  const later = useExpandState('at_expand', content)
  await vi.waitFor(() => expect(later.maxHeight.value).toBe(0))
  later.expandAction()
  expect(later.maxHeight.value).toBe(320)
})
