import { beforeEach, describe, expect, test, vi } from 'vitest'
import { storageKeys } from '#common/storage'
import { KWIMCache } from '..'
import { createTestCache } from '../testing/testCache'
import type { FileUpdate } from '../types'

let world: ReturnType<typeof createTestCache>
let files: ReturnType<typeof KWIMCache.getFileManager>
let messages: ReturnType<typeof KWIMCache.getMessageManager>

beforeEach(() => {
  world = createTestCache()
  files = KWIMCache.getFileManager()
  messages = KWIMCache.getMessageManager()
  const { sendMessage } = world.chat.managers.message
  Object.assign(world.answers.chat, { sendMessage })
})

const group = { id: 'g1', type: 'groupchat' }
const me = { id: '1001', type: 'chat' }

describe('a shared file', () => {
  test('takes its kind from its name, and its version from every update', () => {
    const file = files.updateCache({ id: 'm1', name: ' 报告.PDF ', fileSysVersion: 2, fileEdit: true })
    expect(file).toMatchObject({ name: '报告.PDF', type: 'PDF', fileSysVersion: 2, fileEdit: true })
    files.updateCache({ id: 'm1', fileSize: 5, attachId: 'p' })
    const kept = { name: '报告.PDF', type: 'PDF', size: 5, path: 'p', attachId: 'p' }
    expect(file).toMatchObject({ ...kept, fileSysVersion: 1, fileEdit: false })
    KWIMCache.storage.set(storageKeys.editRight, true)
    expect(files.updateCache({ id: 'm1' })).toMatchObject({ fileEdit: true })
  })

  test.each<[string, FileUpdate['owner'], string | undefined]>([
    ['the group', [me, group], 'g1'],
    ['the other one', [{ id: '1002', type: 'chat' }, me], '1002'],
    ['the user, in the chat with oneself', [me, me], '1001'],
    ['nobody that is known', undefined, undefined],
  ])('belongs to %s', (_, owner, conversation) => {
    const file = files.updateCache({ id: 'm1', owner })
    expect(file?.opposite?.id).toBe(conversation)
    expect(files.getFileList(conversation ?? 'g1')).toEqual(conversation ? [file] : undefined)
  })

  test('stands in the list of its conversation by its time, until it is dropped', () => {
    for (const [id, dateline] of Object.entries({ a: 2, b: 3, c: 1 })) {
      files.updateCache({ id, dateline, owner: [group] })
    }
    files.updateCache({ id: 'd', owner: [me] })
    files.updateCache({ id: 'c', dateline: 4 })
    const ids = () => files.getFileList('g1')?.map(({ id }) => id)
    expect(ids()).toEqual(['c', 'b', 'a'])
    files.removeCache('b')
    expect(ids()).toEqual(['c', 'a'])
    files.removeFileList('g1')
    expect([ids(), files.keys()]).toEqual([undefined, ['d']])
    KWIMCache.logout()
    expect([files.length, files.getFileList('1001')]).toEqual([0, undefined])
  })
})

test('the files of a conversation come page by page, after those that are known', () => {
  const list = ['a', 'b'].map(id => ({
    id,
    creator: '1002',
    owner: [{ ...group, type: 'groupchat' as const }],
  }))
  world.answers.chat.getSharedFiles = ({ success }) => success?.({ list, total: 3 })
  const success = vi.fn()
  const query = { id: 'g1', type: 'groupchat', success } as const
  files.getSharedFiles(query)
  messages.updateCache({
    id: 'c',
    type: 'groupchat',
    from: { room: 'g1', roster: '1002' },
    dateline: 1,
    data: { contentType: 4, content: { fid: 'f' } },
  })
  files.getSharedFiles(query)
  files.getSharedFiles({ ...query, directUseInView: true, fileType: 'image' })
  expect(world.askedFor('getSharedFiles').map(({ start }) => start)).toEqual([0, 3, undefined])
  expect(success.mock.calls).toMatchObject([
    [{ isEnd: false, list: [{ id: 'a' }, { id: 'b' }] }],
    [{ isEnd: true, list: [{ id: 'c', fid: 'f', creater: { id: '1002' } }, { id: 'a' }, { id: 'b' }] }],
    [{ list, total: 3 }],
  ])
  const error = vi.fn()
  files.getSharedFiles({ id: '', type: 'chat', error })
  expect(error).toHaveBeenCalledWith()
})

describe('an upload', () => {
  const local = { name: 'a.txt', size: 3, path: '/home/a.txt' }
  const upload = { id: 'u1', type: 'groupchat', to: 'g1' } as const

  async function sent() {
    await world.pass(1000)
    return world.server.link.takeSent().map(({ content }) => {
      const {
        id,
        contentType,
        content: body,
      } = content as { id: string; contentType: number; content: string }
      return { id, contentType, content: (JSON.parse(body) as { content: object }).content }
    })
  }

  test('shows at once, and becomes the message of the file in its place', async () => {
    const shown = files.addUploadFile(local, upload)!
    expect(shown).toMatchObject({ sendState: 'uploadStart', temped: true, data: { content: { fid: 'u1' } } })
    expect([messages.getMessageList('g1'), files.length]).toEqual([[shown], 0])
    const success = vi.fn()
    const done = { ...upload, res: { attachId: 'p1' }, success }
    files.sendFileMessage(done, local)
    expect(await sent()).toMatchObject([
      { id: 'u1', contentType: 4, content: { path: 'p1', name: 'a.txt', size: 3, fileSysVersion: 1 } },
    ])
    expect(success.mock.calls).toEqual([[shown, done]])
    const content = { fid: '', attachId: 'p1', location: '/home/a.txt' }
    expect(shown).toMatchObject({ sendState: 'sendStart', data: { content } })
    expect(messages.getMessageList('g1')).toEqual([shown])
  })

  test('of a picture has neither a version nor a right to edit it', async () => {
    const picture = { ...upload, mediaType: 1 }
    expect(files.addUploadFile({ ...local, width: 4, height: 2 }, picture)).toBeUndefined()
    expect(messages.get('u1')?.data).toMatchObject({ contentType: 8, content: { width: 4 } })
    files.sendFileMessage({ ...picture, res: { attachId: 'p1' } }, local)
    const [message] = await sent()
    expect(message).toMatchObject({ contentType: 8, content: { original: 1, width: 4, height: 2 } })
    expect(Object.keys(message!.content)).not.toContain('fileSysVersion')
  })

  test.each([
    [1, '正在为您生成摘要总结...'],
    [0, ''],
  ])(
    'to the file service has a summary where the group has an assistant: %i',
    async (superFlag, fileDigest) => {
      KWIMCache.getGroupManager().updateCache({ id: 'g1', superFlag })
      files.addUploadFile(local, upload)
      const res = { fileUrl: 'https://files.test/1', fileName: 'b.txt', fid: 'f1' }
      files.sendFileMessage({ ...upload, res, digestText: '正在为您生成摘要总结...' }, local)
      const content = { path: res.fileUrl, name: 'b.txt', fid: 'f1', fileSysVersion: 1, fileDigest }
      expect(await sent()).toMatchObject([{ content }])
    },
  )

  test('tells why its message is not sent', async () => {
    const error = vi.fn()
    files.sendFileMessage({ ...upload, res: {}, error }, local)
    files.addUploadFile(local, upload)
    files.sendFileMessage({ ...upload, res: {}, error }, local)
    KWIMCache.getGroupManager().updateCache({ id: 'g1', banned: true, strong: true })
    files.sendFileMessage({ ...upload, res: { attachId: 'p1' }, error }, local)
    expect([await sent(), error.mock.calls]).toEqual([[], [[], [{ message: ' 未获取到文件路径' }], []]])
  })
})
