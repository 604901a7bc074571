/*
 * Checks that extensions of one kind share a picture whatever their case, and that unknown, empty
 * and absent ones share the default.
 */
import { expect, test } from 'vitest'
import { getFileIcon } from './fileIcon'

test.each([
  ['DOCX', 'doc'],
  ['wav', 'mp3'],
  ['psb', 'psd'],
  ['nobody', undefined],
  ['', undefined],
])('shows a file "%s" like one of "%s"', (extension, like) => {
  const icon = getFileIcon(extension)
  // A missing drawing would be undefined on both sides and pass the comparison below.
  expect(icon).toContain('svg')
  expect(icon).toBe(getFileIcon(like))
  expect(icon).not.toBe(getFileIcon('folder'))
})
