/*
 * Runs one service for all tests and talks to it as clients do: device connections carry numbered
 * frames, `rest` carries HTTP requests, and `service.control` acts from the service's side. Chats,
 * groups and read marks stay in that service from one test to the next, so an expected version
 * such as 1 holds only while no earlier test has written in the same chat. Waiting for a frame
 * with `next` also orders the steps: once it has come, the service has handled what caused it.
 * Frames not yet taken stay in `frames`, which lets a test show that nothing more arrived.
 */
import { afterAll, beforeAll, expect, test, vi } from 'vitest'
import { type Service, startService } from '../index'
import { TestDevice } from '../testing/imClient'

const domain = 'im.xinghe.example'
const user = (id: number) => `${id}.zeq.drumlet@${domain}`

let service: Service
/**
 * Milliseconds by which the service's clock runs ahead. The clock reads it at each call, so an
 * assignment works at once; it has to be back at 0 before the next test, since the service is
 * shared.
 */
let passed = 0
beforeAll(async () => {
  service = await startService({ conversations: false, now: () => Date.now() + passed })
})
afterAll(() => service.stop())

/**
 * The body is JSON text inside the packet, so it is encoded twice on the wire. `more` is spread
 * last and can therefore replace `type` as well as add fields.
 */
const text = (id: string, to: string, content: string, more = {}) => ({
  id,
  to,
  type: 'chat',
  contentType: 2,
  content: JSON.stringify({ content }),
  ...more,
})

interface Digest {
  jid: string
  sessionVersion: number
  readedVersion: number
  contactReadedVersion: number
  lastMessage: string
}

/**
 * Start date 0 asks for chats however old they are; the result is undefined when the member's list
 * has no chat with `jid`.
 */
async function digestOf(device: TestDevice, jid: string): Promise<Digest | undefined> {
  const { list } = (await device.rest('GET', 'contactsmessage/digests?startDate=0')) as { list: Digest[] }
  return list.find(entry => entry.jid === jid)
}

test('a login needs a token of that member, and a second one ends the first', async () => {
  // A valid token, but of member 2002, while the login below claims to be 2001; the service must
  // close that link.
  const wrong = service.control.tokens(2002).imToken
  const stranger = await TestDevice.connect(service, 2001, 'pc-v2.8', wrong)
  await stranger.end()
  const first = await TestDevice.connect(service, 2001)
  const phone = await TestDevice.connect(service, 2001, 'mobile-v2.8')
  const second = await TestDevice.connect(service, 2001)
  // Only the device with the same name gives way. It first gets the error frame with code 409 and
  // then loses its link, while the phone, under another name, stays connected.
  expect(await first.next(16640)).toEqual({ code: 409 })
  await first.end()
  expect([phone.closed, second.closed]).toEqual([false, false])
  // An empty frame 2 is answered in kind, which shows that the second login is really served and
  // not just open.
  second.send(2)
  expect(await second.next(2)).toEqual({})
  phone.close()
  second.close()
})

test('a message is answered first, delivered once, and read', async () => {
  const [sender, reader] = [await TestDevice.connect(service, 2001), await TestDevice.connect(service, 2003)]
  const phone = await TestDevice.connect(service, 2001, 'mobile-v2.8')
  // The packet claims to come from 9999. The expected addresses show that the sender is taken from
  // the login instead.
  const message = text('m1', user(2003), '<b>"你好"</b>', { from: '9999' })
  // The same id goes out twice. `post` finds the stored message the second time, accepts it again
  // and returns before delivery, so there are two equal answers, `dateline` included, but one
  // frame for the reader.
  sender.send(4112, message)
  sender.send(4112, message)
  const answers = [await sender.next(4098), await sender.next(4098)]
  expect(answers[0]).toEqual({
    id: 'm1',
    state: 1,
    sessionVersion: 1,
    dateline: expect.any(Number),
    from: user(2003),
    to: `${user(2001)}/pc-v2.8`,
  })
  expect(answers[1]).toEqual(answers[0])
  expect(await reader.next(4112)).toMatchObject({
    id: 'm1',
    from: `${user(2001)}/pc-v2.8`,
    to: user(2003),
    content: message.content,
    sessionVersion: 1,
  })
  // The writer's other devices get a copy under the sync opcode; the device that wrote is left
  // out, as it has its answer.
  expect(await phone.next(4208)).toMatchObject({ id: 'm1', type: 'chat', to: user(2003) })
  expect(reader.frames).toEqual([])

  // State 2 reports the chat as read up to `sessionVersion`. The writer's digest then has both
  // marks at 1: its own message counts as read by itself, and the contact has now caught up.
  reader.send(4098, { id: 'm1', to: user(2001), state: 2, sessionVersion: 1, dateline: 5 })
  expect(await sender.next(4098)).toMatchObject({ state: 2, from: user(2003), to: user(2001) })
  expect(await digestOf(sender, user(2003))).toMatchObject({
    sessionVersion: 1,
    readedVersion: 1,
    contactReadedVersion: 1,
  })
  for (const device of [sender, reader, phone]) device.close()
})

test('history comes in version windows, and the service may have forgotten its beginning', async () => {
  const device = await TestDevice.connect(service, 2004)
  for (let index = 1; index <= 5; index++) {
    service.control.message({ from: 2005, to: 2004, content: `第${index}条` })
  }
  const versions = async (path: string) => {
    const { list } = (await device.rest('GET', `msghistory/user/2005/version/${path}`)) as {
      list: { sessionVersion: number }[]
    }
    return list.map(item => item.sessionVersion)
  }
  // With 0 and -1 as bounds the window covers the whole chat. Versions come newest first, so a
  // page of three out of five is 5, 4, 3.
  expect(await versions('0/-1?start=0&size=3')).toEqual([5, 4, 3])
  // The lower bound is itself left out: version 1 is missing although the page has room for ten.
  expect(await versions('1/4?start=1&size=10')).toEqual([3, 2])
  const other = await TestDevice.connect(service, 2005)
  expect(await other.rest('GET', 'msghistory/user/2004/version/0/-1')).toMatchObject({
    contactReadVersion: 0,
  })
  // No message has the id `x`; the version alone moves the mark, from 0 to 4. Waiting for the
  // frame at the other side makes sure that the mark is stored before it is asked for.
  device.send(4098, { id: 'x', to: user(2005), state: 2, sessionVersion: 4 })
  await other.next(4098)
  expect(await other.rest('GET', 'msghistory/user/2004/version/0/-1')).toMatchObject({
    contactReadVersion: 4,
  })
  other.close()
  // The two newest messages, 5 and 4, remain. Numbering goes on from the highest version and not
  // from the count, so the next message is 6.
  service.control.forget(user(2005), 2, 2004)
  expect(await versions('0/-1')).toEqual([5, 4])
  service.control.message({ from: 2005, to: 2004, content: '新的' })
  expect((await digestOf(device, user(2005)))?.sessionVersion).toBe(6)
  device.close()
})

test('a chat has changed for its writer when the other side has read it', async () => {
  const [writer, reader] = await Promise.all([4002, 4003].map(id => TestDevice.connect(service, id)))
  const { id } = service.control.message({ from: 4002, to: 4003, content: '在吗' })
  // One millisecond after the message at the earliest. The wait below lets the clock reach it, so
  // the message itself lies before the start date and the read report at or after it.
  const since = Date.now() + 1
  const changes = () => writer!.rest('GET', `contactsmessage/digests?startDate=${since}`)
  await vi.waitUntil(() => Date.now() >= since)
  expect(await changes()).toMatchObject({ list: [] })
  reader!.send(4098, { id, to: user(4002), state: 2, sessionVersion: 1 })
  await writer!.next(4098)
  expect(await changes()).toMatchObject({ list: [{ contactReadedVersion: 1 }] })
  for (const device of [writer, reader]) device!.close()
})

test('a group delivers to its members alone, and its news reach them', async () => {
  const owner = await TestDevice.connect(service, 2001)
  const member = await TestDevice.connect(service, 2002)
  const outsider = await TestDevice.connect(service, 2009)
  owner.send(9522, { id: 'c1', naturalLanguageName: '周末爬山', invitees: ['2002'] })
  const created = await owner.next(9012)
  // The owner gets two frames with this opcode: the reply to the request and the news that goes to
  // members. Their order is left open, so the reply is found by the request's id.
  const replies = [created, await owner.next(9012)]
  const reply = replies.find(packet => packet.id === 'c1')
  const group = String(reply?.jid)
  expect(await member.next(9012)).toMatchObject({ type: 'create', jid: group, name: '周末爬山' })
  // Creating a group writes a line into it, which takes version 1. That is why the first real
  // message below has version 2.
  expect(await member.next(4144)).toMatchObject({ from: `${group}/2001.zeq.drumlet` })

  // Reading is counted for the members in `statMem`, here one, so the count starts at 0 of 1 and
  // reaches 1 of 1 when the owner reports version 2 as read.
  member.send(4144, text('g1', group, '几点集合？', { type: 'groupchat', statRead: 2, statMem: ['2001'] }))
  expect(await member.next(4098)).toMatchObject({ id: 'g1', state: 1 })
  expect(await owner.next(4144)).toMatchObject({ from: `${group}/2002.zeq.drumlet`, sessionVersion: 2 })
  expect(await member.next(4368)).toMatchObject({ attributes: { readCount: 0, occupantCount: 1 } })
  owner.send(4098, { id: 'g1', to: group, state: 2, sessionVersion: 2 })
  expect(await member.next(4368)).toMatchObject({
    category: 'statRead',
    attributes: { packetId: 'g1', readCount: 1, occupantCount: 1 },
  })

  // A refused message is answered with the opcode of an acceptance, but with a `code` in place of
  // a state.
  outsider.send(4144, text('g2', group, '我也去', { type: 'groupchat' }))
  expect(await outsider.next(4098)).toEqual({ id: 'g2', code: 40302 })
  await expect(outsider.rest('GET', `room/info?mucId=${group}`)).rejects.toThrow()
  const code = (device: TestDevice) =>
    device.rest('GET', `/qrcode/group?userid=${device.member}&mucid=${group.split('.')[0]}`)
  expect(await code(member)).toEqual({ mucqr_id: expect.stringMatching(/./) })
  await expect(code(outsider)).rejects.toThrow()

  // Removal takes effect at once: the former member still hears of it, and the next message is
  // refused with the same code as the outsider's.
  owner.send(9525, { id: 'k1', member: '2002', to: group })
  expect(await member.next(9013)).toMatchObject({ from: group, to: user(2002) })
  member.send(4144, text('g3', group, '喂', { type: 'groupchat' }))
  expect(await member.next(4098)).toEqual({ id: 'g3', code: 40302 })
  for (const device of [owner, member, outsider]) device.close()
})

test('a quick reply to a mention, and the files of a chat, are counted for each member', async () => {
  const owner = await TestDevice.connect(service, 2001)
  const member = await TestDevice.connect(service, 2002)
  const { id } = service.control.createGroup({ name: '评审', owner: 2001, members: [2002] })
  const group = `${id}.zeq.drumlet@conference.${domain}`
  owner.send(4144, text('q1', group, '@所有人 明天交', { type: 'groupchat', statRead: 1 }))
  const attributes = { reply: 'on', packetId: 'q1', atType: 1 }
  // Two group messages reach the member: the line about the creation, then `q1`. Both are taken
  // here, so that the reply is sent only after the mention has arrived.
  await member.next(4144)
  await member.next(4144)
  expect(await owner.next(4368)).toMatchObject({ category: 'statRead' })
  member.send(4368, { category: 'atReply', to: group, from: user(2002), attributes })
  // `selfReply` depends on who asks: it is false for the owner, who did not reply, and true in the
  // member's own request below.
  expect(await owner.next(4368)).toMatchObject({
    category: 'atReply',
    attributes: { packetId: 'q1', replyMem: [user(2002)], selfReply: false, total: 1 },
  })
  expect(await member.rest('GET', `rooms/msgStatRead/${id}/replyBatch`)).toMatchObject({
    list: [{ packetId: 'q1', selfReply: true }],
  })

  const content = { name: '方案.md', path: 'f1', size: 3 }
  service.control.message({ from: 2002, to: id, type: 'groupchat', contentType: 4, content: { content } })
  const shared = await owner.rest('POST', `/shareattachment/room/attachment/${id}/2001`, { fileType: 'file' })
  expect(shared).toMatchObject({ total: 1, list: [{ ...content, creator: user(2002), ownerId: group }] })
  owner.close()
  member.close()
})

test('who joins a group later does not see what was written before', async () => {
  const newcomer = await TestDevice.connect(service, 2006)
  const { id } = service.control.createGroup({ name: '旧群', owner: 2001, members: [2002] })
  service.control.message({ from: 2001, to: id, type: 'groupchat', content: '从前的话' })
  const owner = await TestDevice.connect(service, 2001)
  owner.send(9523, { id: 'i1', to: `${id}.zeq.drumlet@conference.${domain}`, invitees: ['2006'] })
  // The line about the invitation is version 3, after the creation (1) and the old message (2).
  // Once it has arrived the newcomer is a member, and history starts for it there.
  await newcomer.next(4144)
  const history = await newcomer.rest('GET', `msghistory/groupchat/${id}/version/0/-1`)
  expect(history).toMatchObject({ list: [{ sessionVersion: 3 }] })
  newcomer.close()
  owner.close()
})

test('a recalled message leaves the history and is pushed to both sides', async () => {
  const [writer, reader] = [await TestDevice.connect(service, 3001), await TestDevice.connect(service, 3002)]
  const { id } = service.control.message({ from: 3001, to: 3002, content: '发错了' })
  // The reader names itself as the writer, but the message belongs to 3001, so the recall is
  // refused.
  await expect(
    reader.rest('POST', `/revokeservice/personalmessage/${id}?fromuserid=3002&touserid=3001`),
  ).rejects.toThrow('403')
  await writer.rest('POST', `/revokeservice/personalmessage/${id}?fromuserid=3001&touserid=3002.zeq.drumlet`)
  const push = { category: 'revoke', attributes: { packetId: id, sessionVersion: 1, receiver: user(3002) } }
  expect(await reader.next(4432)).toMatchObject(push)
  expect(await writer.next(4432)).toMatchObject(push)
  // The recalled message keeps its place as the last one of the chat. Its content type becomes 13
  // and it names who recalled it, while the text is gone.
  const digest = await digestOf(reader, user(3001))
  expect(JSON.parse(digest?.lastMessage ?? '')).toMatchObject({
    contentType: 13,
    revokeUser: '3001.zeq.drumlet',
  })
  expect(digest?.lastMessage).not.toContain('发错了')
  writer.close()
  reader.close()
})

test('members tell others nothing in the name of the service', async () => {
  const [member, other] = [await TestDevice.connect(service, 3001), await TestDevice.connect(service, 3002)]
  const push = (category: string, ...userIds: string[]) =>
    member.rest('POST', 'onlineDeliverPacket', { userIds, category, attributes: { n: 1 } })
  // The category decides: `revoke` may not be sent to others by a member, `setMute` may go to
  // one's own devices, and `wave` may go to anybody.
  await expect(push('revoke', '3002')).rejects.toThrow('403')
  await push('setMute', '3001')
  expect(await member.next(4432)).toMatchObject({ category: 'setMute', from: user(3001) })
  await push('wave', '3002')
  expect(await other.next(4432)).toMatchObject({ category: 'wave', attributes: { n: 1 } })
  member.close()
  other.close()
})

test('a company sets how long a message can be recalled, but not for groups that are not its own', async () => {
  const writer = await TestDevice.connect(service, 3001)
  const group = service.control.createGroup({ name: '几家公司', owner: 3002, members: [3001] }).id
  const own = service.control.message({ from: 3001, to: 3002, content: '给你' }).id
  const [first, second] = ['一', '二'].map(
    content => service.control.message({ from: 3001, to: group, type: 'groupchat', content }).id,
  )
  const recallInGroup = (id = '') =>
    writer.rest('POST', `/revokeservice/groupmessage/${id}?userid=3001&mucid=${group}`)
  // The messages were written with the clock at 0, so moving it ages them. At 10 minutes the
  // personal message is too old but the group's is not; at 61 minutes the group's is too old as
  // well.
  passed = 10 * 60_000
  await expect(
    writer.rest('POST', `/revokeservice/personalmessage/${own}?fromuserid=3001&touserid=3002`),
  ).rejects.toThrow('403')
  await recallInGroup(first)
  passed = 61 * 60_000
  await expect(recallInGroup(second)).rejects.toThrow('403')
  passed = 0
  writer.close()
})

test('what went to an assistant over HTTP comes back to no device that sent it, and can be recalled', async () => {
  const device = await TestDevice.connect(service, 3005)
  const message = { id: 'r/1', to: 'ipa_8001', type: 'pubaccount', content: '在吗', deviceType: 'pc-v2.8' }
  expect(await device.rest('POST', 'temp/send/mucPacket', message)).toMatchObject({ id: 'r/1', state: 1 })
  const peers = 'fromuserid=3005.zeq.drumlet&touserid=ipa_8001.zeq.drumlet'
  // The slash in the id is escaped, since it would otherwise split the path in two.
  await device.rest('POST', `/revokeservice/personalmessage/r%2F1?${peers}`)
  expect(await device.next(4432)).toMatchObject({ category: 'revoke', attributes: { packetId: 'r/1' } })
  // the assistant's answer, and nothing else
  expect(device.frames).toMatchObject([{ opcode: 4176 }])
  device.close()
})

test('a slow link keeps the order of its frames, a silent one is left for a new one', async () => {
  const device = await TestDevice.connect(service, 3004)
  const send = (content: string) => service.control.message({ from: 3006, to: 3004, content })
  service.control.delay(3004, 60)
  send('1')
  // The link keeps its entry when its delay goes back to 0, so the second frame still queues
  // behind the first, which is waiting out its 60 ms, and cannot overtake it.
  service.control.delay(3004, 0)
  send('2')
  const versions = [await device.next(4112), await device.next(4112)].map(frame => frame.sessionVersion)
  expect(versions).toEqual([1, 2])

  // The socket stays open, but the hub forgets the device and ignores what it sends. Message 3
  // thus finds nobody, and the new login gets version 4 as its first.
  service.control.drop(3004, { silent: true })
  send('3')
  device.send(2)
  const next = await TestDevice.connect(service, 3004)
  send('4')
  expect(await next.next(4112)).toMatchObject({ sessionVersion: 4 })
  expect([device.frames, device.closed]).toEqual([[], false])
  device.close()

  // The close passes through the same slow link as the error frame, so the code arrives before the
  // connection ends.
  service.control.delay(3004, 60)
  service.control.kick(3004, 4010)
  expect(await next.next(16640)).toEqual({ code: 4010 })
  await next.end()
})

test('files and their thumbnails come back to members alone', async () => {
  const token = service.control.tokens(1001).imToken
  const base = `${service.url}/sysadmin/rest/resource/drumlet/zeq`
  const form = new FormData()
  form.set('name', '图.png')
  form.append('file', new Blob(['full'], { type: 'image/png' }), '图.png')
  // Both parts share one field and one `attachId`; the second is the thumbnail, which
  // `mediaType=2` selects below.
  form.append('file', new Blob(['small'], { type: 'image/jpeg' }), '图.png.thumb.jpg')
  const upload = await fetch(`${base}/upload?&token=${token}`, { method: 'POST', body: form })
  const { attachId } = (await upload.json()) as { attachId: string }
  const download = (query: string) => fetch(`${base}/download?attachId=${attachId}&${query}`)
  expect(await (await download(`token=${token}&mediaType=1`)).text()).toBe('full')
  expect(await (await download(`token=${token}&mediaType=2`)).text()).toBe('small')
  // A range from byte 2 of the four bytes `full` leaves `ll`, with status 206 for partial content.
  const part = await fetch(`${base}/download?attachId=${attachId}&token=${token}`, {
    headers: { range: 'bytes=2-' },
  })
  expect([part.status, await part.text()]).toEqual([206, 'll'])
  expect((await download('token=x')).status).toBe(401)
})

test('a path that names another member is refused', async () => {
  // The device logs in as 3003, while the requests name 2001, once in the path and once in the
  // query. Both must fail.
  const device = await TestDevice.connect(service, 3003)
  await expect(device.rest('GET', '/2001/contactsmessage/digests')).rejects.toThrow('401')
  await expect(device.rest('POST', '/msghistory/query/packetId?userid=2001', {})).rejects.toThrow('401')
  device.close()
})
