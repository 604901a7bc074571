/*
 * Checks which file types count as editable online, how sizes are written, and which number stands
 * for the conversation of a file. The first part goes through the shared storage: each case
 * overwrites what the one before has left there.
 */
import { expect, test } from 'vitest'
import { getImFileType, isOnlineEditable } from './fileKinds'
import { formatFileSize } from './fileSize'
import { storage, storageKeys } from './storage'

test.each([
  ['nothing yet', undefined, ['DOCX']],
  ['its list', { editList: ['md'], nextTs: 7 }, ['md']],
  ['a list of none', { previewList: ['docx'] }, []],
])('files are edited online as the service has said: %s', (_, said, editable) => {
  storage.set(storageKeys.previewTypes, said)
  // The filter keeps the order of these three, and the empty type is in no expected list. An
  // answer without `editList` allows nothing, while no answer at all still allows DOCX.
  expect(['DOCX', 'md', ''].filter(isOnlineEditable)).toEqual(editable)
})

test.each([
  [0, '0B'],
  [undefined, '0B'],
  [-1, '0B'],
  ['much', '0B'],
  [0.5, '0.50B'],
  [1023, '1023.00B'],
  [1024, '1.00KB'],
  ['1536', '1.50KB'],
  [5_242_880, '5.00MB'],
  ['10mb', '10.00MB'],
  [1024 ** 5, '1.00PB'],
  [2048 ** 9, '524288.00YB'],
])('writes a size of %s as %s', (size, text) => expect(formatFileSize(size)).toBe(text))

test('names whose conversation a file belongs to', () => {
  const group = (kind: string) => ({
    isInnerGroup: () => kind === 'inner',
    isProjectGroup: () => kind === 'project',
  })
  const favourites = ['inner', 'project', 'other'].map(kind =>
    getImFileType({ chatType: 'groupchat', group: group(kind) }),
  )
  expect(favourites).toEqual([1, 2, 3])
  expect(getImFileType({ chatType: 'chat' })).toBe(4)
  expect(getImFileType({ chatType: 'pubaccount' })).toBe(3)
  // Here no group object is given, so the number must come from `groupType` alone.
  const conversations = ['group', 'project', 'cooperation', 'sgroup'].map(groupType =>
    getImFileType({ groupType }),
  )
  expect(conversations).toEqual([1, 2, 3, 3])
  expect(getImFileType({ type: 'roster' })).toBe(4)
})
