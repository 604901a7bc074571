/*
 * Checks the feed over HTTP against one running service: pictures that come back unchanged, posts
 * that are refused, and comments that only their author can remove. `as` gives a member's view of
 * the feed and `post` builds the form the page would send. The tests share the service and its
 * posts, so they compare with what was there before or use the oldest post.
 */
import { afterAll, beforeAll, expect, test } from 'vitest'
import { type Service, startService } from '../../index'

let service: Service
beforeAll(async () => {
  service = await startService({ conversations: false })
})
afterAll(() => service.stop())

interface Post {
  id: number
  text: string
  pictures: string[]
  comments: { id: number; text: string }[]
}

/**
 * The member's access token goes along as a cookie, so two members can act side by side in one
 * test.
 */
function as(member: number) {
  const headers = { Cookie: `a00=${service.control.tokens(member).accessToken}` }
  const ask = async (path: string, body?: object) => {
    const sent = body instanceof FormData ? body : body && JSON.stringify(body)
    // Only JSON gets its content type by hand. For form data `fetch` sets it, together with the
    // boundary that the service needs to split the parts.
    const isText = typeof sent === 'string'
    const reply = await fetch(`${service.url}/sorrel-ec-feed/posts/${path}`, {
      headers: { ...headers, ...(isText && { 'Content-Type': 'application/json' }) },
      ...(sent && { method: 'POST', body: sent }),
    })
    return (await reply.json()) as { code: number; message: string; data: { posts: Post[] } }
  }
  return { ask, posts: async () => (await ask('list')).data.posts }
}

/**
 * Every file has the same name, so content and order alone tell them apart.
 */
function post(text: string, files: [type: string, data: Buffer][]) {
  const form = new FormData()
  form.append('text', text)
  for (const [type, data] of files) form.append('picture', new Blob([new Uint8Array(data)], { type }), 'a')
  return form
}

test('a post carries its pictures in their order', async () => {
  const { ask, posts } = as(1001)
  // The sizes are far apart and so are the bytes: 5,000,000 % 251 fills the first with 80, the
  // second holds three bytes of 3. Swapped or shortened pictures would not be equal.
  const pictures = [5_000_000, 3].map(size => Buffer.alloc(size, size % 251))
  const form = post(
    '',
    pictures.map(data => ['image/png', data]),
  )
  expect(await ask('add', form)).toMatchObject({ code: 0 })

  const [newest, next] = await posts()
  // A post stored without pictures must still be listed with an empty array.
  expect(next?.pictures).toEqual([])
  const shown = newest!.pictures.map(async path => {
    const reply = await fetch(service.url + path)
    return Buffer.from(await reply.arrayBuffer())
  })
  expect((await Promise.all(shown)).map((data, at) => data.equals(pictures[at]!))).toEqual([true, true])
})

test('what is no picture, and a post of nothing, are refused', async () => {
  const { ask, posts } = as(1001)
  const before = await posts()
  const one: [string, Buffer] = ['image/png', Buffer.from('1')]
  // Each form breaks one rule: a file of another type beside a picture, ten pictures where nine
  // are allowed, and a text of blanks with no file.
  const replies = [
    await ask('add', post('表格', [one, ['text/html', Buffer.from('<script>')]])),
    await ask(
      'add',
      post(
        '很多',
        Array.from({ length: 10 }, () => one),
      ),
    ),
    await ask('add', post(' ', [])),
  ]
  expect(replies.map(({ message }) => message)).toEqual(['只能添加图片', '最多添加 9 张图片', '请输入内容'])
  expect(await posts()).toEqual(before)
})

test('a member takes back his own comment alone', async () => {
  const [zhang, li] = [as(1001), as(2001)]
  // The last post is the oldest. It starts without comments and stays last as new posts go in
  // front, so the expected lists can be exact.
  const { id } = (await zhang.posts()).at(-1)!
  const texts = async () => (await zhang.posts()).at(-1)!.comments
  await zhang.ask('comment', { id, text: '甲' })
  await li.ask('comment', { id, text: '乙' })
  const comment = (await texts())[0]!.id
  // The service does not refuse this request but leaves the comment in place, so the check has to
  // be made on the list.
  await li.ask('removeComment', { id, comment })
  expect((await texts()).map(({ text }) => text)).toEqual(['甲', '乙'])
  await zhang.ask('removeComment', { id, comment })
  expect((await texts()).map(({ text }) => text)).toEqual(['乙'])
})
