import { expect, test } from 'vitest'
import { type FileSyncRecord, hasNewContent, isWatchedName } from './records'
import type { FoundItem } from './scanFolder'

test.each([
  ['全部文件', 'a.bin', true],
  ['', 'a.bin', true],
  ['PDF;docx', '报告.pdf', true],
  ['PDF;docx', '说明.DOCX', true],
  ['PDF;docx', 'pdf', false],
  ['.pdf; docx', 'a.pdf', false],
])('of the types "%s", %s is uploaded: %s', (types, name, isWatched) =>
  expect(isWatchedName(types, name)).toBe(isWatched),
)

const sent = {
  fileType: 'file',
  state: 'complete',
  size: 5,
  uniqueId: '1-7',
  finishTime: 900,
} as FileSyncRecord
const found = { size: 5, uniqueId: '1-7', modified: 500 } as FoundItem

test.each([
  ['nothing', {}, {}, false],
  ['its size', {}, { size: 6 }, true],
  ['the item', {}, { uniqueId: '1-8' }, true],
  ['the number of the disk after a restart', {}, { uniqueId: '2-7' }, false],
  ['the item, by one from a backup', { sentVersion: '5 500' }, { uniqueId: '1-8' }, false],
  ['its time, by that of the sent file', { sentVersion: '5 500' }, { modified: 700 }, true],
  ['its time by a rounded part', { sentVersion: '5 500' }, { modified: 501 }, false],
  ['its time, where that of the sent file is not known', {}, { modified: 901 }, true],
])('what has changed: %s', (_what, bindInfo, change, isNew) =>
  expect(hasNewContent({ ...sent, bindInfo }, { ...found, ...change })).toBe(isNew),
)
