/*
 * Checks the sending of pictures and of mixed messages against a test cache whose upload answers
 * are scripted. Each upload takes the next entry of attachIds and leaves its form in forms, so a
 * test sets the outcome before it sends and counts the uploads afterwards. The message list gives
 * the state that is shown, while sent() gives what went out.
 */
import { createPinia, setActivePinia } from 'pinia'
import { beforeEach, expect, test } from 'vitest'
import type { ImageTextDraft } from '#common/chatUploads'
import { $eventbus } from '#common/eventbus'
import { createTestCache } from '#im/cache/testing/testCache'
import { connectStore } from '#web/base'
import {
  retryImageTextMessage,
  retryImageUpload,
  sendImageMessage,
  sendImageTextMessage,
  sendImageToTargets,
} from '../actions'

const target = { to: '1002', type: 'chat' }
const dataOf = (text: string) => `data:image/jpeg;base64,${btoa(text)}`
const copy = (text: string) => ({ base64: dataOf(text), width: 4, height: 3 })

let world: ReturnType<typeof createTestCache>
/** What the service answers: nothing while it cannot be reached. */
let attachIds: (string | undefined)[]
let forms: FormData[]

beforeEach(() => {
  setActivePinia(createPinia())
  connectStore()
  attachIds = []
  forms = []
  world = createTestCache({
    chat: {
      // An undefined entry and an empty list both reject, so a test that sets nothing has no
      // network.
      uploadResource(form) {
        forms.push(form)
        const attachId = attachIds.shift()
        return attachId ? Promise.resolve({ attachId }) : Promise.reject(new Error('no network'))
      },
    },
  })
  const { sendMessage, sendTextMessage } = world.chat.managers.message
  Object.assign(world.answers.chat, { sendMessage, sendTextMessage })
})

const messages = () => world.cache.getMessageManager().getMessageList('1002')

/**
 * Lets test time pass before it looks. Messages once taken are gone, so a later call lists just
 * the newer ones.
 */
async function sent() {
  await world.pass(1000)
  return world.server.link.takeSent().map(({ content }) => {
    const { id, contentType, content: body } = content as { id: string; contentType: number; content: string }
    return { id, contentType, body: JSON.parse(body) as Record<string, unknown> }
  })
}

test('a picture shows at once, stays when it cannot be uploaded, and goes with the next attempt', async () => {
  // The picture has 10 bytes, the thumbnail 5 and the compressed copy 23, so the last is too large
  // and the picture itself goes in its place.
  const file = Object.assign(new File(['0123456789'], 'cat.JPG', { type: 'image/jpeg' }), { width: 40 })
  const image = { file, thumbImg: copy('small'), compressImg: copy('larger than the picture') }
  const uploaded = sendImageMessage({ image, target })
  // Looked at before the upload is awaited: with a thumbnail at hand nothing is waited for until
  // the message is in the list.
  expect(messages()).toMatchObject([
    { sendState: 'uploadStart', data: { contentType: 8, content: { path: image.thumbImg.base64 } } },
  ])
  await uploaded
  const { id, sendState } = messages()[0]!
  expect([sendState, await sent()]).toEqual(['uploadError', []])

  attachIds = ['a1']
  await retryImageUpload(id)
  const content = { path: 'a1', name: 'cat.JPG', size: 10, width: 40, original: 1 }
  expect(await sent()).toMatchObject([{ id, contentType: 8, body: { content } }])
  const files = forms[1]!.getAll('file') as File[]
  // The ending .JPG is neither .jpeg nor .png, so the upload goes under the fixed name.
  expect(forms[1]!.get('name')).toBe('temp.jpeg')
  expect(files.map(({ name, size }) => [name, size])).toEqual([
    ['cat.JPG', 10],
    ['cat.JPG.thumb.jpg', 5],
    ['cat.JPG', 10],
  ])

  // After the success nothing waits under that id, and the count stays at two: the failed upload
  // and the one that went well.
  await retryImageUpload(id)
  expect(forms).toHaveLength(2)
})

test('who sends a picture again that was lost with the page is told so', async () => {
  await retryImageUpload('lost')
  expect(document.querySelector('.toast')?.textContent).toBe('文件不存在或无法读取')
})

test('texts and pictures wait for every picture; one that arrived is not uploaded again', async () => {
  const view = (text: string) => ({
    type: 'imageView' as const,
    id: 'm1',
    data: { path: dataOf(text), name: `${text}.png`, size: 1, width: 1, height: 1 },
  })
  const draft: ImageTextDraft = {
    ...target,
    msgId: 'm1',
    content: '[图片]看[图片]',
    views: [view('one'), { type: 'textView', id: 'm1', data: { text: '看' } }, view('two')],
    imageMap: {},
  }
  const heard: string[] = []
  $eventbus.$on('goToLatestMessage', () => void heard.push('latest'))
  $eventbus.$on('cancelReplyMessageContent', () => void heard.push('reply'))

  // The first picture arrives and the second does not, which holds back the message as a whole.
  attachIds = ['a1', undefined]
  await sendImageTextMessage(draft)
  expect(heard).toEqual(['latest', 'reply'])
  expect(messages()).toMatchObject([{ id: 'm1', sendState: 'uploadError', data: { content: draft.content } }])
  expect(await sent()).toEqual([])

  // One answer is enough, because the view of the first picture already holds a1.
  attachIds = ['a2']
  await retryImageTextMessage('m1')
  const [{ id, contentType, body } = {} as never] = await sent()
  expect({ id, contentType, content: body.content }).toEqual({
    id: 'm1',
    contentType: 2,
    content: draft.content,
  })
  const extend = JSON.parse(body.extend as string) as { extend_type: string; customData: string }
  const { views } = JSON.parse(extend.customData) as ImageTextDraft
  expect([extend.extend_type, views.map(({ data }) => ('path' in data ? data.path : data.text))]).toEqual([
    'imageTextMessage',
    ['a1', '看', 'a2'],
  ])
  expect(forms).toHaveLength(3)
  expect(messages()).toMatchObject([{ id: 'm1', sendState: 'sendStart' }])

  // The draft still holds data addresses, since sending works on a copy of its views, so both
  // pictures are uploaded again.
  attachIds = ['a1', 'a2']
  const uploaded = sendImageTextMessage({ ...draft, msgId: 'm2' })
  // With the cache torn down the message is gone when the uploads end, and upload returns before
  // sending.
  world.cache.destory()
  await uploaded
  expect(await sent()).toEqual([])
})

test('one picture goes to several conversations, and is known to have reached those whose upload went well', async () => {
  attachIds = ['a1', undefined, 'a3']
  const targets = [{ member_id: '1002' }, { member_id: '1003' }, { id: 'g1', type: 'groupchat' }]
  // The second upload is refused, so its target drops out and the order of the others stays.
  expect(await sendImageToTargets({ targets, image: dataOf('x') })).toEqual([targets[0], targets[2]])
  expect(await sent()).toHaveLength(2)
})
