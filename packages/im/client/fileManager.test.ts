import { expect, test } from 'vitest'
import { createFileManager } from './fileManager'
import { createTestClient } from './testing/testClient'

const picture = 'data:image/png;base64,AA=='
const stored = 'https://old.test/download?attachId=f%2F1&token=old'
const download = (attachId: string, mediaType = 1) =>
  'https://im.test/sysadmin/rest/resource/drumlet/zeq/download' +
  `?attachId=${attachId}&downloader=1001.zeq.drumlet&token=im-token&mediaType=${mediaType}`

test('tells where files are downloaded', () => {
  const { chat, login } = createTestClient()
  login()
  expect([undefined, '', picture, stored].map(path => chat.getFileUrl(path))).toEqual([
    undefined,
    undefined,
    picture,
    stored,
  ])
  expect(chat.getFileUrl('a b&c', 2)).toBe(download('a+b%26c', 2))
  expect([`${download('a+b%26c')}.thumb.jpg`, stored, ''].map(chat.getFilePath)).toEqual([
    'a b&c',
    stored,
    '',
  ])

  const onPrivateStage = createFileManager(chat, true)
  expect(onPrivateStage.getFileUrl(stored)).toBe(download('f%2F1'))
  expect(onPrivateStage.getFileUrl('https://old.test/logo.png')).toBe('https://old.test/logo.png')
})
