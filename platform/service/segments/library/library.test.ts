/*
 * Runs the library's routes against one service, started before the first test and stopped after
 * the last. The tests share its state: what one uploads stays for the next, so they use names of
 * their own and look up their own folder instead of counting a whole list. Requests mostly go
 * through member(), which acts as one person by a cookie with that person's token. The last test
 * takes member 2002 out of the group, so a test that needs this member in it has to stand before
 * that one.
 */
import { afterAll, beforeAll, expect, test } from 'vitest'
import { type Service, startService } from '../../index'
import { TestClient } from '../../testing/client'

/**
 * Set in beforeAll and read whenever member() is called, so member() works inside a test but not
 * at the top level.
 */
let service: Service
beforeAll(async () => {
  service = await startService()
})
afterAll(() => service.stop())

/** The developers' group, which has documents. */
const group = { groupId: '5002', dataFrom: 2 }

type Row = { fid: string; title: string }

function member(id: number) {
  const client = new TestClient(service)
  client.cookie = `a00=${service.control.tokens(id).accessToken}`
  // Gives the data of a reply whose code is 0, and otherwise the bare code, so that a refusal can
  // be compared as a number, such as toBe(403).
  const ask = async (method: string, path: string, body?: object) => {
    const reply = await client.request(method, `/sorrel-ec-file/rest${path}`, body)
    return reply.code ? reply.code : reply.data
  }
  const post = (path: string, body: object) => ask('POST', path, body)
  return {
    post,
    leave: () => client.request('GET', `/sorrel-ec-link/group/pc/exit?gid=${group.groupId}`),
    /** As the page of the library asks. */
    change: async (path: string, body: object) =>
      (await client.request('POST', `/sorrel-ec-file/zul-wh/file/${path}`, body)).code,
    list: async (parentId = '0', path = '/v3/pc/group/file/list', more = '') => {
      // The group is fixed to 5002; parentId '0' asks for the top of its library.
      const found = await ask('GET', `${path}?groupId=5002&parentId=${parentId}${more}`)
      // A number is the code of a refusal and goes through as it is.
      return typeof found === 'number' ? found : (found as { list: Row[] }).list
    },
    // Takes two steps: the bytes are stored and get an id, then bind gives that id a place in the
    // library. What is in `more` comes last and so replaces the group's fields. A refused bind
    // gives the bare code in spite of the type, which the last test compares with 403.
    async upload(localPath: string, more: object = {}) {
      const form = new FormData()
      // The stored name counts, since bind takes the file's name from storage and only the folders
      // from localPath: '/方案/图/a.txt' is stored as 'a.txt'.
      form.append('file', new Blob(['text']), localPath.split('/').at(-1))
      const stored = await fetch(`${service.url}/ombra-apcom-file/rest/pc/file/upload`, {
        method: 'POST',
        body: form,
        headers: { cookie: client.cookie },
      })
      const { data } = (await stored.json()) as { data: { id: string } }
      const bound = await post('/pc/doc/bind', {
        ...group,
        fileInfoDTO: { fileId: data.id },
        localPath,
        ...more,
      })
      return bound as { fid: string; fileName: string; fileUrl: string }
    },
  }
}
/**
 * Lists come newest first, which would make the tests depend on timing. Sorting is by code unit,
 * so expected titles have to stand in that order or be sorted too.
 */
const titlesOf = (rows: unknown) => (rows as Row[]).map(({ title }) => title).toSorted()

test('folders come with the paths of files, and a taken name gets a number or a new version', async () => {
  const [zhang, li] = [member(1001), member(2001)]
  const first = await zhang.upload('/方案/图/a.txt')
  // Without a fid the same path makes a second entry, so the name has to change.
  expect((await zhang.upload('/方案/图/a.txt')).fileName).toBe('a(1).txt')
  // With the fid of the first upload the file becomes a new version of it, and keeps both fid and
  // name.
  expect(await zhang.upload('/方案/图/a.txt', { fid: first.fid })).toMatchObject({
    fid: first.fid,
    fileName: 'a.txt',
  })
  const { fid, fileUrl } = first
  // An address ends in the id of the stored file, which is also the versionId. This one is from
  // the first upload, so the older version must still be found after the newer one came.
  const version = { fid, versionId: fileUrl.split('/').at(-1) }
  expect(await li.post('/pc/doc/versionInfo', version)).toEqual({
    [fid]: [{ path: fileUrl, fileExt: 'txt' }],
  })
  // Here the last part of the path is a folder as well, not the name of a file.
  await zhang.post('/v3/pc/file/upload/emptyDir', { ...group, bid: '0', localPath: '/方案/空' })

  const plan = ((await li.list()) as Row[]).find(({ title }) => title === '方案')!
  expect(titlesOf(await li.list(plan.fid))).toEqual(['图', '空'])
  // Both files lie in 图, one level further down, so the search must reach below the direct
  // children. The titles come back marked and without their ending.
  const hits = await li.list(plan.fid, '/v3/pc/search/group', '&keyword=a')
  expect(titlesOf(hits)).toEqual(['<em>a</em>', '<em>a</em>(1)'])
  // A taken name isn't always one that may be covered: for 会议纪要.txt member 2001 has less than the
  // role that changing needs.
  expect(
    await li.post('/v3/pc/file/duplicateNameCheck', { ...group, fileNameList: ['会议纪要.txt', 'b.txt'] }),
  ).toMatchObject({
    checkResult: [{ duplicateFlag: true, canCoverNewVersionFlag: false }, { duplicateFlag: false }],
  })
  // Member 3003 isn't in the group, so the request fails before anything is listed.
  expect(await member(3003).list()).toBe(403)
})

test('a right given to one member counts besides that of the group', async () => {
  const [zhang, li, wang] = [member(1001), member(2001), member(2002)]
  const { fid } = await zhang.upload('/薪酬.txt')
  const change = (more: object) => ({ fid, ...group, ...more })
  // Reading isn't enough to change rights: that takes the role to manage the file.
  expect(await li.post('/pc/auth/group', change({ authGroup: { roleId: 19, operation: 1 } }))).toBe(403)
  // One request sets the group's role to 17 and gives member 2001 the role 18. Afterwards 2002,
  // who has only the group's, is refused, while 2001 can still read.
  await zhang.post(
    '/pc/auth/group',
    change({
      authGroup: { roleId: 17, operation: 1 },
      authMember: { addAuthList: [{ roleId: 18, authObjectIdList: ['2001'] }] },
    }),
  )
  expect(await li.post('/pc/doc/info', [fid])).toMatchObject({ [fid]: [{ fileExt: 'txt' }] })
  expect(await wang.post('/pc/doc/info', [fid])).toBe(403)
})

test('a file that one member sends to another belongs to both', async () => {
  const [zhang, li] = [member(1001), member(2001)]
  const { fid } = await zhang.upload('/a.txt', {})
  const stored = (await zhang.post('/file/op/forwardFile', { fromId: '2001', fids: [fid] })) as {
    fromFidData: Record<string, { fid: string }>
  }
  // Forwarding makes a file with an id of its own; the answer maps each old fid to the new one.
  const copy = stored.fromFidData[fid]!.fid
  // As fromId is a person and not a group, no entry is added to a library, and the id of the
  // stored file comes back as its fid.
  const sent = await zhang.post('/pc/doc/bindIm', { fromId: '2001', fileInfoDTO: { fileId: copy } })
  expect(sent).toMatchObject({ fid: copy })
  expect(await li.post('/pc/doc/info', [copy])).toMatchObject({ [copy]: [{ fileExt: 'txt' }] })
  // also when one of them keeps it in his library
  await li.post('/v3/file/batchTransferToLibrary', { targetBid: '0', fidList: [copy] })
  // The sender must not lose the file when the receiver takes it into a library.
  expect(await zhang.post('/pc/doc/info', [copy])).toMatchObject({ [copy]: [{ fileExt: 'txt' }] })
})

test('the group of a project has a library under the project’s id', async () => {
  // This groupId is spread after that of `group` and replaces 5002, so membership of 5102 decides
  // below.
  const { fid } = await member(1001).upload('/看板.txt', { groupId: '5102' })
  expect(await member(2001).post('/pc/doc/info', [fid])).toMatchObject({ [fid]: [{ fileExt: 'txt' }] })
  expect(await member(2002).post('/pc/doc/info', [fid])).toBe(403)
})

test('a client offers new documents in its own language', async () => {
  const client = new TestClient(service)
  client.cookie = `a00=${service.control.tokens(1001).accessToken}`
  // The same member asks both times, so only the locale in the address can make the difference.
  const namesIn = async (locale: string) => {
    const { data } = await client.request(
      'GET',
      `/sorrel-ec-file/rest/v3/pc/config/templateList?locale=${locale}`,
    )
    return (data as { templateList: { name: string }[] }).templateList.map(({ name }) => name)
  }
  expect([await namesIn('zh_CN'), await namesIn('en_US')]).toEqual([
    ['新建文字文档', '新建表格文档', '新建演示文档'],
    ['New text document', 'New spreadsheet', 'New presentation'],
  ])
})

test('what is written online comes down as a real document, and is read as it was written', async () => {
  const zhang = member(1001)
  const { fid } = (await zhang.post('/v3/pc/file/createNewFile', {
    ...group,
    templateId: '1',
    fileName: '周报',
  })) as { fid: string }
  const client = new TestClient(service)
  const page = '/sorrel-ec-file/zul-wh/file/text'
  // One client is used for several members: each request below is made by whoever `as` named last.
  const as = (id: number) => (client.cookie = `a00=${service.control.tokens(id).accessToken}`)
  as(1001)
  // The line break and the angle brackets test that text survives being put into the document's
  // markup and read back.
  await client.request('POST', page, { fid, text: '本周\n完成 <2.0>' })
  // Asked after the writing, so that the path leads to the version just written.
  const info = (await zhang.post('/pc/doc/info', [fid])) as Record<string, [{ path: string }]>
  const document = await fetch(info[fid]![0].path, { headers: { cookie: client.cookie } })
  // A docx file is a ZIP archive, and these four bytes open one.
  expect((await document.text()).slice(0, 4)).toBe('PK\x03\x04')

  as(2001)
  expect((await client.request('GET', `${page}?fid=${fid}`)).data).toMatchObject({
    text: '本周\n完成 <2.0>',
  })
  // Member 2001 may read the group's document but not write it; 3003, from outside, may not even
  // read.
  expect(await client.request('POST', page, { fid, text: '' })).toMatchObject({ code: 403 })
  as(3003)
  expect(await client.request('GET', `${page}?fid=${fid}`)).toMatchObject({ code: 403 })

  // a file that one member sent another lies in no library
  const { fromFidData } = (await zhang.post('/file/op/forwardFile', { fromId: '2001', fids: [fid] })) as {
    fromFidData: Record<string, { fid: string }>
  }
  const sent = fromFidData[fid]!.fid
  as(2001)
  expect((await client.request('GET', `${page}?fid=${sent}`)).data).toMatchObject({
    text: '本周\n完成 <2.0>',
  })
  // In the sent file the same member may write, since it is under no rights of the group's
  // library.
  await client.request('POST', page, { fid: sent, text: '下周' })
  expect((await client.request('GET', `${page}?fid=${sent}`)).data).toMatchObject({
    text: '下周',
  })

  // by the number of its newest version it is the same document, with the same rights
  const file = info[fid]![0].path.split('/').at(-1)
  expect(await client.request('POST', page, { fid: file, text: '' })).toMatchObject({ code: 403 })
  as(1001)
  // Read before the removal, so that the write below names a version that did exist and still gets
  // 404.
  const { version } = (await client.request('GET', `${page}?fid=${fid}`)).data as { version: string }
  expect(await zhang.change('remove', { fid })).toBe(0)
  expect(await client.request('POST', page, { fid, version, text: '写了很久' })).toMatchObject({ code: 404 })
})

test('whoever may do so renames and deletes; files keep their ending, and nobody else’s name is taken', async () => {
  const [zhang, zhao] = [member(1001), member(2003)]
  const { fid } = await zhang.upload('/更名/初稿.txt')
  await zhang.upload('/更名/终稿.txt')
  const folder = ((await zhang.list()) as Row[]).find(({ title }) => title === '更名')!
  const names = async () => titlesOf(await zhang.list(folder.fid))

  // Any code but 0 is a refusal; which one it is doesn't matter here.
  expect(await zhao.change('rename', { fid, name: '二稿' })).not.toBe(0)
  // The other file in the folder has this name already, and the next line tries a blank one.
  expect(await zhang.change('rename', { fid, name: '终稿' })).not.toBe(0)
  expect(await zhang.change('rename', { fid, name: ' ' })).not.toBe(0)
  expect(await zhang.change('rename', { fid, name: '二稿' })).toBe(0)
  expect(await names()).toEqual(['二稿', '终稿'].toSorted())
  expect(await zhao.change('remove', { fid })).not.toBe(0)
  expect(await zhang.change('remove', { fid })).toBe(0)
  expect(await names()).toEqual(['终稿'])
})

test('who has left a group can no longer use or fill what he has made in its library', async () => {
  const wang = member(2002)
  const { fid } = await wang.upload('/交接/清单.txt')
  const folder = ((await wang.list()) as Row[]).find(({ title }) => title === '交接')!.fid
  // With a dirId the path is opened below that folder; '/早先.txt' names no folder, so the file
  // lands right in it.
  expect(await wang.upload('/早先.txt', { dirId: folder })).toMatchObject({ fileName: '早先.txt' })
  await wang.leave()
  expect(await wang.post('/pc/doc/info', [fid])).toBe(403)
  // The same kind of upload worked before leaving: having made the folder gives no lasting right
  // to it.
  expect(await wang.upload('/又一份.txt', { dirId: folder })).toBe(403)
})
