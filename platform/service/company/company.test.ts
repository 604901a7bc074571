/*
 * Checks that the sample company holds together when it is read as a client would read it: talk,
 * files, favourites, libraries, news and pages. One service is started for the whole file with a
 * clock that the tests own, and they read through a `TestDevice` for messages and a `TestClient`
 * with member 1001's token for web requests. Most follow a reference from one place to another and
 * compare both ends. The clock stands still until the last test moves it.
 */
import { afterAll, beforeAll, expect, test } from 'vitest'
import { type Service, startService } from '../index'
import { TestClient } from '../testing/client'
import { TestDevice } from '../testing/imClient'

let service: Service
/**
 * Without a zone this is local time. At ten past midnight the last hour, whose talk is still
 * unread, reaches back into the day before.
 */
let now = new Date('2026-03-02T00:10:00').getTime()
beforeAll(async () => {
  service = await startService({ now: () => now })
})
afterAll(() => service.stop())

interface Digest {
  jid: string
  sessionVersion: number
  readedVersion: number
  lastMessage: string
}

test('a new member of staff finds weeks of talk, in order, and something unread', async () => {
  const device = await TestDevice.connect(service, 1001)
  const { list } = (await device.rest('GET', 'contactsmessage/digests?startDate=0')) as { list: Digest[] }
  const own = list.find(entry => entry.jid.startsWith('1001.'))
  expect(own).toBeDefined()
  expect(list.length).toBeGreaterThan(12)
  // A conversation has something unread when its newest version is above the version read, say 12
  // against 9.
  expect(list.filter(entry => entry.sessionVersion > entry.readedVersion).length).toBeGreaterThan(1)

  for (const { jid } of list) {
    // The history's path names the kind of conversation, which is told here from the domain in the
    // jid.
    const kind = jid.includes('@conference')
      ? 'groupchat'
      : jid.includes('@pubaccount')
        ? 'pubaccount'
        : 'user'
    const history = await device.rest(
      'GET',
      `msghistory/${kind}/${jid.split('.zeq')[0]}/version/0/-1?size=500`,
    )
    const times = (history as { list: { ts: number }[] }).list.map(item => item.ts)
    expect(times.length).toBeGreaterThan(0)
    // Newest first. The sort is stable and the comparison is by time alone, so messages of the
    // same moment pass: 30, 20, 20, 10 is in order.
    expect(times).toEqual(times.toSorted((a, b) => b - a))
    // As the list is sorted by now, looking at its first time is enough to show that nothing was
    // said in the future.
    expect(times[0]).toBeLessThanOrEqual(now)
  }
  device.close()
})

test('each file that was sent can be read, and says something of its own', async () => {
  const device = await TestDevice.connect(service, 1001)
  const client = new TestClient(service)
  client.cookie = `a00=${service.control.tokens(1001).accessToken}`
  const { list } = (await device.rest('GET', 'contactsmessage/digests?startDate=0')) as { list: Digest[] }
  const sent: { fid: string; name: string }[] = []
  for (const { jid } of list) {
    const kind = jid.includes('@conference') ? 'room' : 'persional'
    const [id] = jid.split('.zeq')
    // The two paths take their ids in opposite order: a room stands before the member, a colleague
    // after him.
    const ids = kind === 'room' ? `${id}/1001` : `1001/${id}`
    const answer = await device.rest('POST', `/shareattachment/${kind}/attachment/${ids}`, { size: 100 })
    sent.push(...(answer as { list: typeof sent }).list)
  }
  device.close()
  expect(sent.map(({ name }) => name)).toEqual(
    expect.arrayContaining(['性能优化小结.md', '2.0需求说明.md', '2.0发布说明.md']),
  )
  for (const { fid, name } of sent) {
    const { data } = await client.request('POST', '/sorrel-ec-file/rest/pc/doc/info', [fid])
    const [{ path }] = (data as Record<string, [{ path: string }]>)[fid]!
    const text = await (await fetch(path, { headers: { cookie: client.cookie } })).text()
    // A set counts repeated lines once, so a text needs at least four different ones; the name is
    // there to tell which file failed.
    expect(new Set(text.trim().split('\n')).size, name).toBeGreaterThan(3)
  }
})

test('each favourite is a message that stands in its conversation', async () => {
  const device = await TestDevice.connect(service, 1001)
  const client = new TestClient(service)
  client.cookie = `a00=${service.control.tokens(1001).accessToken}`
  type Part = { id: string; contentType: number; content: unknown; from: string; dateline: number }
  const request = { favType: '0', pageSize: 100, pageNum: 1 }
  const { data } = await client.request('POST', '/sorrel-ec-link/favorite/pc/list', request)
  const favourites = data as {
    favType: string
    objId: string
    favMid: string
    extra: string
    created: number
  }[]
  const kinds = new Set(favourites.map(({ favType }) => favType))
  // Comparing sets leaves order and repeats aside, but a missing kind fails as surely as an
  // unexpected one.
  expect(kinds).toEqual(new Set(['2', '3', '4', '5', '6', '7', '8', '9', '10']))

  for (const { objId, favMid, extra, created } of favourites) {
    const { chatId, chatType, content } = JSON.parse(extra) as Record<string, string>
    // A favourite calls a talk between two `chat`, where the history's path says `user`; other
    // types go by the same word in both.
    const kind = chatType === 'chat' ? 'user' : chatType
    const history = await device.rest('GET', `msghistory/${kind}/${chatId}/version/0/-1?size=500`)
    const { list } = history as { list: { packetId: string; sender: string; content: string; ts: number }[] }
    // `extra` is JSON that holds its `content` as JSON text again, hence the second parse.
    const said = JSON.parse(content!) as { content: unknown; messages?: Part[] }
    // Several messages kept as one carry `messages`; a single one does not, and is made into a
    // list of one part from the favourite's own fields, so that one loop checks both. The parsed
    // body is spread last, so its `content` takes the place of the JSON text of the same name.
    const parts = said.messages?.map(part => ({
      ...part,
      sender: part.from.split('.')[0],
      ...(JSON.parse(String(part.content)) as object),
    })) ?? [{ id: objId, sender: favMid, dateline: created, content: said.content }]
    for (const part of parts) {
      const message = list.find(({ packetId }) => packetId === part.id)
      expect(message, objId).toMatchObject({ ts: part.dateline })
      expect(message!.sender.split('.')[0]).toBe(part.sender)
      expect((JSON.parse(message!.content) as { content: unknown }).content).toEqual(part.content)
    }
  }
  device.close()
})

test('no library that a member sees is empty', async () => {
  const client = new TestClient(service)
  client.cookie = `a00=${service.control.tokens(1001).accessToken}`
  const read = async (path: string) => (await client.request('GET', `/sorrel-ec-file/${path}`)).data
  const libraries = (await read('zul-wh/file/libraries')) as { title: string; groupId: string }[]
  // Comes before the loop, which would pass without checking anything if the list were empty.
  expect(libraries.length).toBeGreaterThan(5)
  for (const { title, groupId } of libraries) {
    const { total } = (await read(`rest/v3/pc/group/file/list?groupId=${groupId}`)) as { total: number }
    expect(total, title).toBeGreaterThan(0)
  }
})

test('each article of the morning paper leads to itself', async () => {
  const device = await TestDevice.connect(service, 1001)
  const history = await device.rest('GET', 'msghistory/pubaccount/xinghe_daily/version/0/-1')
  device.close()
  const { list } = history as { list: { content: string }[] }
  expect(list).toHaveLength(3)
  for (const message of list) {
    const { content } = JSON.parse(message.content) as {
      content: { title: string; contentSourceUrl: string }
    }
    const { data } = (await (await fetch(`${content.contentSourceUrl}/contents`)).json()) as {
      data: { rows: { cells: string[] }[] }
    }
    // The cells of all rows together must be the title and nothing else, so a link to another
    // article's page fails, and so does a page with further cells.
    expect(data.rows.flatMap(({ cells }) => cells)).toEqual([content.title])
  }
})

test('the company’s pages agree with one another, and with what they said before', async () => {
  const client = new TestClient(service)
  client.cookie = `a00=${service.control.tokens(1001).accessToken}`
  const read = async (path: string) => (await client.request('GET', path)).data as Record<string, unknown>
  const all = (list: unknown, field: string) => (list as Record<string, unknown>[]).map(one => one[field])

  const entries = async (code: string) =>
    all((await read(`/static/apps/${code}/contents`)).entries, 'text') as string[]
  const { own } = await read('/sorrel-ec-iform/approvals/lists')
  // Order counts here: the member's own approvals are the travel entries followed by those of
  // expenses.
  expect([...(await entries('travel')), ...(await entries('expenses'))]).toEqual(all(own, 'content'))

  const offered = all(await read('/sorrel-ec-iform/approvals/forms'), 'name')
  // A set keeps the first of equal names in its place, so the lists differ as soon as a name comes
  // twice: a, b, a would become a, b.
  expect(offered).toEqual([...new Set(offered)])

  const times = async () => all((await read('/sorrel-ec-feed/posts/list')).posts, 'ts')
  const before = await times()
  // An hour passes between two readings, so posts dated from the moment of the request would show
  // other times. The clock is not put back, and a test added below would begin an hour later.
  now += 3_600_000
  expect(await times()).toEqual(before)
})
