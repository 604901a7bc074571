/*
 * Runs one service for all its tests and speaks to it as clients do: by HTTP with a member's
 * cookie, and over connections opened with TestDevice, which receive the pushes. A typical test
 * changes something through a portal route, then checks the answer, what is listed afterwards, or
 * what a connected device hears. Records, groups and the clock belong to the shared service, so a
 * later test meets what an earlier one left. Only the HTTP client is made anew before each test.
 */
import { createDecipheriv, createPublicKey, publicEncrypt, constants } from 'node:crypto'
import { afterAll, beforeAll, beforeEach, expect, test } from 'vitest'
import { OPCODE } from '#im/client/opcode'
import { type Service, startService } from '../index'
import { TestClient } from '../testing/client'
import { TestDevice } from '../testing/imClient'

let service: Service
let client: TestClient
/** How far the service's clock has gone on. */
let passed = 0
beforeAll(async () => {
  // The function reads `passed` whenever it is called, so a test can move the clock of the running
  // service by assigning the variable.
  service = await startService({ conversations: false, now: () => Date.now() + passed })
})
beforeEach(() => {
  client = new TestClient(service)
  // Each test starts as member 1001. A test may replace this cookie to act as someone else without
  // affecting the next one.
  client.cookie = `a00=${service.control.tokens(1001).accessToken}`
})
afterAll(() => service.stop())

/**
 * Both helpers hand back `data` alone and drop the code, so tests that care about a refusal call
 * `client.request` themselves.
 */
const get = async (path: string) => (await client.request('GET', path)).data
const post = async (path: string, body: object = {}) => (await client.request('POST', path, body)).data

test('what a client asks at its start is answered, to members alone', async () => {
  // Paths written out here are joined by those the service announces in its settings, so an
  // address added there is tested too unless its name is filtered out. Each entry is a method and
  // a path with a space between, split again in the loop.
  const paths = [
    'GET /sorrel-ec-base/tenant/pc/qz/list',
    'GET /sorrel-ec-base/config/pc/tenantSetting',
    'GET /sorrel-ec-base/user/pc/ustate/list',
    'GET /sorrel-ec-link/customCategory/pc/getList',
    'GET /sorrel-ec-link/categoryContent/mobile/getDigitalUserList',
    'GET /sorrel-ec-link/especialFollow/pc/getAllEspecialFollowLists',
    'GET /sorrel-ec-resource/rest/v1/category/updates',
    'GET /ombra-craftel-mobile/rest/v1/copilot/setting/initial/greeting',
    'GET /ombra-vortl-portal/navbar/pc/api/v3/pc/menubar/menuitems',
    ...Object.entries(service.settings.servicePaths)
      .filter(([name]) => !['copilotSetting', 'switchLanguage', 'spaceInfo', 'staticMap'].includes(name))
      .map(([, path]) => `GET ${path}`),
  ]
  const stranger = new TestClient(service)
  for (const line of paths) {
    const [method = '', path = ''] = line.split(' ')
    const reply = await client.request(method, path)
    // The line is compared along with its code so that a failure names the path. Where a reply
    // carries no code its status is taken; paths with `watermark` are expected to give 1, the
    // others 0.
    expect([line, reply.code ?? reply.status]).toEqual([line, path.includes('watermark') ? 1 : 0])
    // The stranger has no cookie, and the same request must then end in the code for not being
    // signed in.
    expect(await stranger.request(method, path)).toMatchObject({ code: 100010003 })
  }
})

test('a status in force is seen by others until it ends', async () => {
  const other = await TestDevice.connect(service, 2001)
  // The end lies 60 seconds ahead by the real clock, while `passed` is still 0. Setting it to 61
  // seconds below puts the service one second beyond the end.
  const endTime = Date.now() + 60_000
  await post('/sorrel-ec-base/user/pc/ustate/save', {
    id: '',
    icon: 'i.png',
    description: '写方案中',
    ustateInfo: { id: '', endTime, immersion: true },
    autoReplies: [],
  })
  // The status was saved with an empty id, so the one needed for the switch has to be read back
  // from the list.
  const [own] = (await get('/sorrel-ec-base/user/pc/ustate/list')) as { id: number; description: string }[]
  expect(own?.description).toBe('写方案中')
  await post('/sorrel-ec-base/user/pc/ustate/switch', { stateId: own?.id })
  const shown = { memberId: 1001, icon: 'i.png', description: '写方案中', endTime }
  expect(await other.next(4432)).toMatchObject({
    category: 'KorvaneNotice',
    attributes: { noticeType: 'ustate', businessObj: { data: [shown] } },
  })
  // Nobody is known under 9999, and the answer holds an entry for 1001 only, not an empty one for
  // the other.
  const actual = await client.request('POST', '/sorrel-ec-base/user/pc/ustate/actual', [1001, 9999])
  expect(actual.data).toEqual([shown])
  // The clock has to move before `remind` is called, as the status is still in force until then.
  // The push that follows shows the member with neither icon nor description.
  passed = 61_000
  service.remind()
  const none = { memberId: 1001, icon: '', description: '' }
  expect(await other.next(4432)).toMatchObject({ attributes: { businessObj: { data: [none] } } })

  // those that the service gives are read in each one's language
  await post('/sorrel-ec-base/user/pc/language', { lang: 'en_US' })
  // This id was not saved by the member; it names one of the service's own statuses. Its text
  // follows the reader: 1001 now reads English and gets 'Focusing', while the push to 2001 still
  // says '专注中'.
  await post('/sorrel-ec-base/user/pc/ustate/switch', { stateId: -2 })
  expect(await other.next(4432)).toMatchObject({
    attributes: { businessObj: { data: [{ description: '专注中' }] } },
  })
  const english = await client.request('POST', '/sorrel-ec-base/user/pc/ustate/actual', [1001])
  expect(english.data).toMatchObject([{ description: 'Focusing' }])
  // The language is kept by the shared service, so it is set back; the next test looks for a
  // category by its Chinese name.
  await post('/sorrel-ec-base/user/pc/language', { lang: 'zh_CN' })
  other.close()
})

test('conversation categories are made, sorted and removed', async () => {
  const list = async () =>
    (await get('/sorrel-ec-link/customCategory/pc/getList')) as { id: string; name: string; show: number }[]
  const added = (await post('/sorrel-ec-link/customCategory/pc/add', { name: '重要客户', chatList: [] })) as {
    id: string
  }
  // The category is there without having been added here, so its id is found by its name.
  const mentions = (await list()).find(category => category.name === '@我')
  await post('/sorrel-ec-link/customCategory/pc/reorder', {
    sortList: [
      { id: added.id, sort: 1, show: 1 },
      { id: mentions?.id, sort: 2, show: 0 },
    ],
  })
  expect((await list()).slice(0, 2)).toMatchObject([
    { name: '重要客户', show: 1 },
    { name: '@我', show: 0 },
  ])
  await post('/sorrel-ec-link/customCategory/pc/delete', { id: added.id })
  expect((await list()).map(category => category.id)).not.toContain(added.id)
})

test('a message put aside stays on the list until it is handled', async () => {
  const device = await TestDevice.connect(service, 1001)
  const path = '/sorrel-ec-link/postMessage/pc'
  const item = { messageId: 'm9', resourceType: 1, resourceId: '2001', messageContent: '{}' }
  // The id is given by the service. The push to the member's own device must repeat the whole item
  // together with that id.
  const { id } = (await post(`${path}/add`, item)) as { id: number }
  expect(await device.next(4432)).toMatchObject({
    category: 'EC_LINK:POST_MESSAGE:ADD',
    attributes: { ...item, id },
  })
  // An exact comparison: it holds as long as no earlier test leaves a message put aside for 1001.
  expect(await get(`${path}/getAllIdList`)).toEqual({ allIdList: [{ id, messageId: 'm9' }] })
  // The id in the path is enough to mark the message as handled; no fields are sent, and the count
  // falls from one to zero.
  await post(`${path}/edit/${id}`)
  expect(await get(`${path}/count`)).toEqual({ total: 0 })
  device.close()
})

test('the digital assistant stays where a member has put it', async () => {
  const device = await TestDevice.connect(service, 1001)
  const path = '/ombra-craftel-mobile/rest/v1/copilot/setting'
  const greeting = async () => ((await get(`${path}/initial/greeting`)) as object[])[0]
  // The state before the change is kept, so that the last check can show that `isTop` alone has
  // changed.
  const known = await greeting()
  expect(known).toMatchObject({ sysid: 'copilot-daily', isTop: false })
  // The company is sent as `tenantId` but comes back in the push as `ytenantId`.
  await post(path, { sysid: 'copilot-daily', tenantId: 't', isTop: true })
  expect(await device.next(4432)).toMatchObject({
    category: 'COPILOT:SETTING',
    attributes: { sysid: 'copilot-daily', ytenantId: 't', contentType: 'SETTING', isTop: true },
  })
  expect(await greeting()).toEqual({ ...known, isTop: true })
  device.close()
})

test('the card of a colleague travels sealed with the key of the request', async () => {
  // These 32 characters are used as text, not decoded: 32 ASCII bytes make the 256-bit key. Read
  // as hexadecimal they would give 16 bytes, too short for the cipher below.
  const hex = '0123456789abcdef0123456789abcdef'
  const der = Buffer.from(service.settings.contactsPublicKey, 'base64')
  const key = createPublicKey({ key: der, format: 'der', type: 'spki' })
  // The client chooses the key of the answer and sends it encrypted with the service's public key,
  // so only the holder of the private key can read it. PKCS #1 padding must match what the service
  // uses to open it.
  const aeskey = publicEncrypt({ key, padding: constants.RSA_PKCS1_PADDING }, Buffer.from(hex))
  const response = await fetch(`${service.url}/sorrel-ec-contacts/contacts/user/pc/info?memberId=2001`, {
    headers: { cookie: client.cookie, aeskey: aeskey.toString('base64') },
  })
  const { data } = (await response.json()) as { data: string }
  // ECB mode takes no initialisation vector, hence null. The card arrives as base64 text in `data`
  // and becomes JSON once it is decrypted.
  const decipher = createDecipheriv('aes-256-ecb', Buffer.from(hex, 'ascii'), null)
  const card = JSON.parse(decipher.update(data, 'base64', 'utf8') + decipher.final('utf8')) as object
  expect(card).toMatchObject({ staffInfo: { memberId: 2001, userName: '李四' } })
})

test('an announcement that another one follows goes into the history', async () => {
  const { id } = service.control.createGroup({ name: '公告群', owner: 1001, members: [2001] })
  const [owner, member] = [await TestDevice.connect(service, 1001), await TestDevice.connect(service, 2001)]
  const room = `rooms/${id}`
  // Waits for the member's next group message and takes the announcement text from it.
  const hears = async () =>
    ((await member.next(OPCODE.MUCONLINEDELIVERPACKET.SEND)).attributes as { content: string }).content
  // Gives back what the other member hears, not what the owner is answered. Each change thus uses
  // up exactly one message before the next is made, which keeps texts and changes paired.
  const change = async (path: string, body: object) => {
    await owner.rest('POST', path, body)
    return hears()
  }
  expect(await change(`${room}/addAnnounce`, { content: '一', showTop: true })).toBe('一')
  expect(await change(`${room}/updAnnounce`, { content: '二', announceId: '' })).toBe('二')
  expect(await change(`${room}/addAnnounce`, { content: '三' })).toBe('三')
  expect(await change(`${room}/delAnnounce`, { announceId: '' })).toBe('')
  // '一' was rewritten in place and so left no entry. '二' was in force when '三' was added and went
  // into the history; '三' was deleted, not followed. That leaves one.
  expect(await owner.rest('GET', `${room}/queryAnnouncePage?start=0&size=20`)).toMatchObject({
    count: 1,
    list: [{ content: '二', announceId: expect.any(String) as string }],
  })
  // A plain member may not announce anything; over this interface the refusal is a rejected
  // promise, not a code in a reply.
  await expect(member.rest('POST', `${room}/addAnnounce`, { content: '四' })).rejects.toThrow()
  owner.close()
  member.close()
})

test('the portal makes groups, and only their owner dissolves them', async () => {
  const invited = await TestDevice.connect(service, 2002)
  const group = (await post('/sorrel-ec-link/group/pc/create', {
    groupName: '联调小组',
    memberIdList: [2002],
    qzId: 810001,
    groupType: 1,
  })) as { imGroupId: string; gid: number }
  // The id for messaging is made of the space and the group number: space 810001 and number 7
  // would give `group_810001_7`.
  expect(group.imGroupId).toBe(`group_810001_${group.gid}`)
  // Only 2002 was named, but the count is 2 because the member who creates the group belongs to it
  // as well.
  expect(await invited.next(9012)).toMatchObject({ type: 'create', name: '联调小组', numberOfMembers: 2 })

  const other = new TestClient(service)
  other.cookie = `a00=${service.control.tokens(2002).accessToken}`
  const dissolve = (by: TestClient) =>
    by.request('POST', '/sorrel-ec-link/group/pc/dissolve', { imGroupId: group.imGroupId })
  // The refusal is tried first, while the group still exists. The owner's request then succeeds,
  // and the invited member is told by another kind of message.
  expect(await dissolve(other)).toMatchObject({ code: 40301 })
  expect(await dissolve(client)).toMatchObject({ code: 0 })
  expect(await invited.next(9013)).toBeDefined()
  invited.close()
})

test('whom members bring into a group waits for its administrators, of whom the first answer counts', async () => {
  const path = '/sorrel-ec-link/group/pc'
  // Later requests of `client` are made as this member, including those of `count` and `post`.
  const as = (member: number) => (client.cookie = `a00=${service.control.tokens(member).accessToken}`)
  const codeOf = async (request: string, body: object) =>
    (await client.request('POST', `${path}/${request}`, body)).code
  // The creator 1001 is named here too, yet the group has 4 members below, so nobody is counted
  // twice.
  const memberIdList = ['1001', '2001', '2002', '2003']
  const group = { groupName: '评审组', qzId: 810001, memberIdList, grade: 0 }
  const { gid } = (await post(`${path}/create`, group)) as { gid: number }
  const admins = { gid, memberIdList: ['2001', '2002'] }
  expect(await codeOf('addAdmins', admins)).toBe(0)
  // Reads the size from the group list of whoever is signed in at the moment, found by the group's
  // name.
  const count = async () => {
    const [found] = (await get(`${path}/getList?keywords=评审组`)) as { memberNum: number }[]
    return found?.memberNum
  }

  // 2003 is neither owner nor administrator, so both renaming the group and removing members are
  // refused.
  as(2003)
  expect([
    await codeOf('update', { gid, groupName: '我的组' }),
    await codeOf('deleteMembers', admins),
  ]).toEqual([40301, 40301])
  const invited = { gid, memberIdList: ['2004', '2005'] }
  // The request itself succeeds, and the code checked here lies inside `data`, next to a message
  // for the member. The count stays at 4, since the two invited people only wait for an answer.
  expect(await post(`${path}/addMembers`, invited)).toMatchObject({ code: 0, message: expect.any(String) })
  expect(await count()).toBe(4)

  as(2001)
  // An administrator cannot remove a fellow administrator.
  expect(await codeOf('deleteMembers', { gid, memberIdList: ['2002'] })).toBe(40301)
  // 2001 turns 2004 down, so when 2002 accepts the same person afterwards the answer is 400. For
  // 2005 the acceptance is the first answer and counts, which brings the group from 4 to 5.
  expect(await codeOf(`refuseApply/810001/${gid}/2004`, {})).toBe(0)
  as(2002)
  expect(await codeOf(`acceptApply/810001/${gid}/2004`, {})).toBe(400)
  expect(await codeOf(`acceptApply/810001/${gid}/2005`, {})).toBe(0)
  expect(await count()).toBe(5)
})

test('people from outside share no space, and groups with them are of another kind', async () => {
  const shared = (...memberIdList: number[]) =>
    post('/sorrel-ec-link/group/pc/isInSameSpace', { memberIdList })
  expect(await shared(1001, 2001)).toMatchObject({ isInGroup: true, qzList: [{ id: 810001 }] })
  expect(await shared(1001, 3007)).toEqual({ isInGroup: false, qzList: [] })
  // Kind 2 gives an id beginning with `cooperation~`, where a group of kind 1 has one beginning
  // with `group_`.
  const group = await post('/sorrel-ec-link/group/pc/create', { qzId: 810001, groupType: 2 })
  expect(group).toMatchObject({
    groupType: 2,
    qzId: 810001,
    imGroupId: expect.stringMatching(/^cooperation~/),
  })
})

test('each company tells the departments and titles that people have in it', async () => {
  // The company is chosen by the `tenantid` header, so the request is made with `fetch`, where
  // headers can be given.
  const ask = async (path: string, tenantid: string) => {
    const address = `${service.url}/sorrel-ec-contacts/contacts/${path}`
    const reply = await fetch(address, { headers: { cookie: client.cookie, tenantid } })
    return ((await reply.json()) as { data: unknown }).data
  }
  // Expects exactly these departments in this order, but leaves their other fields open.
  const own = (...names: string[]) => ({ content: names.map(name => expect.objectContaining({ name })) })
  expect(await ask('dept/web/getMyDept', 'xinghe2019')).toEqual(own('产品研发部', '用户增长专项组'))
  expect(await ask('dept/web/getMyDept', 'lanhai2021')).toEqual(own('联合实验室'))
  // The search is made from the second company every time. A person who works there is shown with
  // the department held there.
  const search = (name: string) => ask(`pcUser/pc/search?keywords=${encodeURIComponent(name)}`, 'lanhai2021')
  expect(await search('陈思琪')).toMatchObject([{ qzName: '蓝海创新', deptName: '项目孵化部', deptId: 202 }])
  // who works for the other company alone
  expect(await search('李四')).toMatchObject([{ qzName: '星河科技', deptName: '产品研发部', deptId: 1 }])
})

test('a confirmation on the phone arrives as a push', async () => {
  // The device connects before the card is sent, so that it is there when the push comes. `reqId`
  // repeats the `businessId` of the request, by which a client can tell which confirmation is
  // meant.
  const device = await TestDevice.connect(service, 1001)
  await post('/sorrel-ec-link/group/pc/sendConfirmationCard', { businessId: 'b1', businessScene: 'CREATE' })
  expect(await device.next(4432)).toMatchObject({
    category: 'two-factor-auth',
    attributes: { action: 'CONFIRMED', reqId: 'b1' },
  })
  device.close()
})

test('robots join groups, show their webhook to administrators alone, and leave', async () => {
  const groups = (await get('/sorrel-ec-link/group/pc/getList')) as { groupName: string; imGroupId: string }[]
  // The group is one that the service has from its start, so its id is looked up by name.
  const groupId = groups.find(({ groupName }) => groupName === '数据看板项目')?.imGroupId
  const path = '/sorrel-ec-link/intelligent-robot/client/group'
  const list = async () =>
    (await get(`/sorrel-ec-link/group/pc/getDigital?groupId=${groupId}`)) as {
      robotInfoVO: Record<string, { id: string; name: string; accessToken?: string; enableFlag: number }[]>
    }
  const names = async () => (await list()).robotInfoVO.addedRobotInfoList?.map(({ name }) => name)
  // A robot that exists already is added by its id alone; a custom one, below, is described by
  // name and purpose and gets its id from the service.
  await post(`${path}/addGroupRobot`, { groupId, robotId: '9002' })
  expect(await names()).toEqual(['构建播报'])

  // Connected only after the first robot has joined, so the notice it waits for belongs to the
  // custom one.
  const device = await TestDevice.connect(service, 2001)
  const own = { groupId, name: '发布机器人', robotExplain: '播报发布' }
  const { groupDetail } = (await post(`${path}/addCustomRobot`, own)) as {
    groupDetail: { id: string; accessToken: string }
  }
  expect(groupDetail.accessToken).toMatch(/webhook/)
  expect(await device.next(OPCODE.MUCONLINEDELIVERPACKET.SEND)).toMatchObject({ category: 'addNoneUser' })
  const member = new TestClient(service)
  member.cookie = `a00=${service.control.tokens(2001).accessToken}`
  // The same robot is shown to 2001, who is no administrator of this group: the name is there, the
  // webhook is blank. Removing it is refused as well.
  const seen = await member.request('POST', `${path}/detailGroupRobot`, { id: groupDetail.id })
  expect(seen.data).toMatchObject({ groupDetail: { name: '发布机器人', accessToken: '' } })
  expect(await member.request('POST', `${path}/removeGroupRobot`, { id: groupDetail.id })).toMatchObject({
    code: 40301,
  })
  await post(`${path}/removeGroupRobot`, { id: groupDetail.id })
  // Only the custom robot was removed, so the one added first remains.
  expect(await names()).toHaveLength(1)
  device.close()
})

test('favourites are listed by kind, words and page, the newest first, and can be let go', async () => {
  const path = '/sorrel-ec-link/favorite/pc'
  const add = (favType: number, content: string) =>
    post(`${path}/add`, { favType, content, favName: '李四', objId: content })
  // Added one after another and not at once, because the order of adding is what the newest-first
  // checks rely on.
  for (const number of [1, 2, 3]) await add(6, `备忘 ${number}`)
  await add(7, '备忘.docx')
  // Fields in `given` replace the defaults. Kind '0' means no choice of kind: the first check gets
  // entries of both 6 and 7.
  const list = async (given: object) => {
    const found = (await post(`${path}/list`, { pageSize: 15, pageNum: 1, favType: '0', ...given })) as {
      id: string
      content: string
    }[]
    return found.map(({ content }) => content)
  }
  expect(await list({})).toEqual(['备忘.docx', '备忘 3', '备忘 2', '备忘 1'])
  expect(await list({ favType: 7 })).toEqual(['备忘.docx'])
  expect(await list({ keyword: '备忘 2' })).toEqual(['备忘 2'])
  // Four entries in pages of three: the first page takes the three newest, the second is left with
  // the oldest.
  expect(await list({ pageSize: 3, pageNum: 2 })).toEqual(['备忘 1'])
  // Without any fields the list still starts with the newest, which is the only entry of kind 7.
  // Once it is deleted, that kind is empty.
  const [newest] = (await post(`${path}/list`, {})) as { id: string }[]
  await post(`${path}/del`, { favId: newest?.id })
  expect(await list({ favType: 7 })).toEqual([])
})
