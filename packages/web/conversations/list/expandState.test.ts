/*
 * Checks, on a real test database, that a folded section is stored and found folded by the next
 * reader.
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
  const section = useExpandState('at_expand')
  expect(section.isExpanded.value).toBe(true)
  section.expandAction()
  // expandAction does not wait for its write, so the row is polled for. Folded is stored as 1.
  await vi.waitFor(() =>
    expect(file.rows("SELECT value FROM cache WHERE keyword = 'at_expand'")).toEqual([{ value: '1' }]),
  )
  // This one also starts unfolded and changes only when the stored value has been read.
  const later = useExpandState('at_expand')
  await vi.waitFor(() => expect(later.isExpanded.value).toBe(false))
})
