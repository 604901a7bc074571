/*
 * Drives a mounted composer through drops, pastes, screen captures, file dialogs and picture
 * edits, and checks where each picture ends up: in the text, in a message or among the uploads.
 * The three page actions are owned by mocks, so their calls show what left that way, while plain
 * texts are read with `composer.sent()`. Decoding and scaling of pictures are stubbed, so a test
 * can make them fail or hold them back while the user types, presses Enter or changes the
 * conversation. Many calls are left without `await` on purpose: what happens before they settle is
 * the point.
 */
import { flushPromises } from '@vue/test-utils'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { PASTE_BEGINS } from '#constant/pageRuntime'
import { $eventbus } from '#common/eventbus'
import { pageActions } from '#common/pageActions'
import { fakeShell } from '#common/testing/fakeShell'
import { confirm, escapeTopmost } from '#web/base'
import { copiedContent, copyContent } from '#web/message/writing/clipboard'
import { imageMap } from '#web/message/writing/imageMap'
import { type TestComposer, mountComposer } from '../testing/mountComposer'

/**
 * `sent` takes a picture that leaves as a message of its own, `uploaded` what leaves as a file,
 * and `together` a text with pictures in it.
 */
const sent = vi.fn()
const uploaded = vi.fn()
const together = vi.fn()
let composer: TestComposer

/** Pictures of 8 × 6; their copies all look different. */
class Canvas {
  /**
   * Goes on counting from test to test. The address of the smaller copy is the key in `imageMap`
   * and the `src` in the text, so two copies with equal bytes would pass for one picture.
   */
  static count = 0
  getContext = () => ({ fillRect() {}, drawImage() {} })
  convertToBlob = async () => new Blob([`copy ${Canvas.count++}`], { type: 'image/jpeg' })
}

beforeEach(async () => {
  vi.stubGlobal('OffscreenCanvas', Canvas)
  vi.stubGlobal('createImageBitmap', async ({ name }: File) => {
    // This name makes `prepareImage` reject, which is how a file of an image type turns out to be
    // unreadable.
    if (name === 'broken.png') throw new Error('no picture')
    return { width: 8, height: 6, close() {} }
  })
  for (const call of [sent, uploaded, together]) call.mockReset()
  pageActions.sendImageMessage.ownedBy(async () => sent)
  pageActions.uploadIMFile.ownedBy(async () => uploaded)
  pageActions.sendImageTextMessage.ownedBy(async () => together)
  composer = await mountComposer()
})
afterEach(() => composer.view.unmount())

const pictures = (count: number) =>
  Array.from({ length: count }, (_, index) => new File(['x'], `${index}.png`, { type: 'image/png' }))
const shown = () => composer.root.findAll('img').length
/**
 * A picture message carries a record with the file inside it, an upload the file itself; hence
 * `given.file ?? given`.
 */
const names = ({ mock }: typeof sent, field: 'image' | 'file') =>
  mock.calls.map(([{ [field]: given }]) => (given.file ?? given).name)

test('up to nine pictures stand in the text; more leave one by one, unless something else is there', async () => {
  await composer.handle.handleFileData(pictures(9))
  expect(shown()).toBe(9)
  // 9 + 1 is more than the text may hold, and since the text is not empty the picture is not sent
  // on its own either: the user only gets the notice.
  await composer.handle.handleFileData(pictures(1))
  expect([shown(), sent.mock.calls]).toEqual([9, []])
  expect(document.body.textContent).toContain('一次最多只能发送9张图片')

  await composer.open('1003')
  // Ten are too many for the text as well, but this conversation has none yet, so they are sent
  // one after the other, in the order given.
  await composer.handle.handleFileData(pictures(10))
  expect(shown()).toBe(0)
  expect(names(sent, 'image')).toEqual(pictures(10).map(({ name }) => name))
})

test('a picture stands where it was pasted, before what was typed since', async () => {
  await composer.type('图一')
  // Not awaited: the place is kept before the call first yields, so what is typed next comes
  // behind it.
  const arriving = [composer.handle.handleFileData(pictures(2))]
  await composer.type('后来写的')
  arriving.push(composer.handle.handleFileData(pictures(1)))
  await composer.type('！')
  await Promise.all(arriving)
  const lines = composer.root.findAll('p').map(line => (line.find('img').exists() ? '图' : line.text()))
  // The first picture breaks the line after 图一, and each picture ends its own line, so the typed
  // parts end up in separate paragraphs.
  expect(lines).toEqual(['图一', '图', '图', '后来写的', '图', '！'])
  // Late pictures must not drag the cursor along: it is still behind the last typed character.
  await composer.type('完')
  expect(composer.root.findAll('p').at(-1)!.text()).toBe('！完')
})

test('a picture whose paste the page hears of late stands where it was pasted, and goes with the text', async () => {
  const editor = composer.root.element
  const tell = (type: string, files: File[] = []) => {
    const event = new Event(type, { bubbles: true, cancelable: true })
    editor.dispatchEvent(Object.assign(event, { clipboardData: { files, getData: () => '' } }))
  }
  await composer.type('图一')
  // Only the place is kept here. The files come with the `paste` event, which takes the oldest
  // paste that has begun.
  tell(PASTE_BEGINS)
  await composer.type('后来写的')
  tell('paste', pictures(1))
  await vi.waitFor(() => expect(shown()).toBe(1))
  const lines = composer.root.findAll('p').map(line => (line.find('img').exists() ? '图' : line.text()))
  expect(lines).toEqual(['图一', '图', '后来写的'])

  tell(PASTE_BEGINS)
  // The pasted file is not there yet, but the paste that has begun already counts as arriving, so
  // the text waits for it.
  await composer.press(13)
  await composer.type('下一条')
  tell('paste', pictures(1))
  await vi.waitFor(() =>
    expect(together.mock.calls).toMatchObject([[{ content: '图一[图片]后来写的[图片]' }]]),
  )
  expect([shown(), composer.text()]).toEqual([0, '下一条'])

  // what comes is no picture
  await composer.press(13)
  tell(PASTE_BEGINS)
  // The editor is empty, yet a paste is pending. It brings no picture, so nothing may leave
  // between the two texts expected below.
  await composer.press(13)
  tell('paste', [new File(['x'], 'plan.txt')])
  await composer.type('还在')
  await composer.press(13)
  expect((await composer.sent()).map(({ content }) => content)).toEqual(['下一条', '还在'])
})

test('a picture that takes its time goes with the text, and waits where the user has left it', async () => {
  void composer.handle.handleFileData(pictures(1))
  await composer.type('看')
  await composer.press(13)
  await vi.waitFor(() => expect(together.mock.calls).toMatchObject([[{ content: '[图片]看' }]]))

  const late = composer.handle.handleFileData(pictures(2))
  // From here on the pictures belong to a conversation that is not open, so they are added to its
  // draft instead of the editor.
  await composer.open('1003')
  await late
  expect(shown()).toBe(0)
  await composer.open('1002')
  expect(shown()).toBe(2)
})

test('a picture that takes its time leaves the focus to who writes elsewhere by then', async () => {
  await composer.type('看')
  const picture = composer.handle.handleFileData(pictures(1))
  const search = document.body.appendChild(document.createElement('input'))
  search.focus()
  await picture
  expect([shown(), document.activeElement]).toEqual([1, search])
  composer.handle.focus()
  await composer.type('好')
  // The cursor stood where the picture came in, so new text follows the picture's line and not 看
  // directly.
  expect(composer.text()).toMatch(/^看\n+好/)

  confirm({ message: '?' })
  await vi.waitFor(() => expect(document.activeElement?.closest('.confirm-wrapper')).not.toBeNull())
  await composer.handle.handleFileData(pictures(1))
  expect([shown(), Boolean(document.activeElement?.closest('.confirm-wrapper'))]).toEqual([2, true])
  escapeTopmost()
})

test('a picture of the screen comes into the composer that the user sees', async () => {
  const { korvane, renderer, message } = fakeShell()
  vi.stubGlobal('korvane', korvane)
  vi.stubGlobal('renderer', renderer)
  // The shell is listened to from setup on, so a composer mounted before the stubs were in place
  // would not hear them.
  composer.view.unmount()
  composer = await mountComposer()
  const capture = () => message('shortCutCaptureFinished', `data:image/jpeg;base64,${btoa('x')}`)
  capture()
  // another page is open, and this one kept
  const page = composer.view.element.parentElement!
  page.remove()
  capture()
  document.body.append(page)
  // Pictures of one conversation wait for each other, so this also waits for the first capture.
  // That makes 1 + 1 = 2; a capture accepted while the page was detached would make 3.
  await composer.handle.handleFileData(pictures(1))
  expect(shown()).toBe(2)
})

test('what was chosen on the disk belongs to the chat where the dialog was opened', async () => {
  let choose: (paths: string[]) => void = () => {}
  const { korvane } = fakeShell({
    'dialog-showOpenDialog': async () => {
      // The dialog stays open until the test calls `choose`, which leaves time to change the
      // conversation.
      const filePaths = await new Promise<string[]>(done => (choose = done))
      return { canceled: false, filePaths }
    },
    'fs-address': () => ({ address: '', size: 5 }),
  })
  vi.stubGlobal('korvane', { ...korvane, fileOf: async () => new File(['x'], 'roof.png') })
  vi.stubGlobal('renderer', {
    cmdAsync: (action: string) => ({
      result: action === 'mime-getType' ? 'image/png' : { isDirectory: () => false },
    }),
  })
  for (const [kind, path] of [
    ['file', '/home/plan.txt'],
    ['image', '/home/roof.png'],
  ] as const) {
    await composer.open('1002')
    // The target is read before the dialog opens, so it stays 1002 whatever is open when the paths
    // come.
    const done = composer.handle.onSelectFiles(kind)
    await composer.open('1003')
    choose([path])
    await done
  }
  expect(uploaded.mock.calls).toMatchObject([[{ file: { name: 'plan.txt' }, target: { to: '1002' } }]])
  expect(shown()).toBe(0)
  await composer.open('1002')
  expect(shown()).toBe(1)
})

test('what stood there at Enter leaves with its picture, in order; the user writes on, here and elsewhere', async () => {
  // as the pane does
  const stop = $eventbus.hear({
    cancelReplyMessageContent: () => void $eventbus.$emit('cancelReplyMessage', null),
  })
  const data = { content: '几点？', contentType: 2 }
  composer.cache.getMessageManager().updateCache({ id: 'm1', type: 'chat', from: '1002', to: '1001', data })
  $eventbus.$emit('replyMessage', { id: 'm1' })
  let finish = () => {}
  const ready = new Promise<void>(done => (finish = done))
  // Every picture now waits for `finish`, across both Enters and the change of conversation.
  vi.stubGlobal('createImageBitmap', () => ready.then(() => ({ width: 8, height: 6, close() {} })))
  const dropped = composer.handle.handleFileData(pictures(1))
  await composer.type('看')
  await composer.press(13)
  await composer.type('第二句')
  await composer.press(13)
  await composer.type('还没写完')
  await composer.open('1003')
  await composer.type('在吗')
  await composer.press(13)
  // Both texts of 1002 are held back, the second too, though it has no picture: it may not
  // overtake the first. Another conversation is not held up.
  expect([await composer.sent(), together.mock.calls]).toMatchObject([[{ to: '1003', content: '在吗' }], []])

  finish()
  await dropped
  const answer = { to: '1002', content: '[图片]看', replyId: 'm1' }
  await vi.waitFor(() => expect(together.mock.calls).toMatchObject([[answer]]))
  const second = await composer.sent()
  expect(second).toMatchObject([{ to: '1002', content: '第二句' }])
  // The quoted message belongs to the first text alone, even though the second was written before
  // the first had left.
  expect(JSON.stringify(second)).not.toContain('几点？')
  stop()
  await composer.open('1002')
  expect([composer.root.text(), shown()]).toEqual(['还没写完', 0])
})

test('a text whose picture can no longer be read comes back', async () => {
  const url = composer.chat.getFileUrl('gone')!
  // The picture is known by its address only, so its bytes would have to be fetched, and that
  // fails.
  vi.stubGlobal('fetch', async () => new Response('', { status: 404 }))
  $eventbus.$emit('addContent', '看这张')
  composer.handle.appendEditorContent([{ insert: { image: { url, imageId: 'i1' } } }])
  await composer.press(13)
  await composer.type('后来写的')
  // The returned text goes before what was written since, and its picture comes back with it.
  await vi.waitFor(() => expect(composer.root.text()).toBe('看这张后来写的'))
  expect([shown(), sent.mock.calls, together.mock.calls]).toEqual([1, [], []])
})

test('a copied picture of the service can be pasted again, and does not tell the user’s token', async () => {
  const url = composer.chat.getFileUrl('a1')!
  imageMap.set({
    file: { path: 'a1', name: 'a.png', size: 1 },
    thumbImg: { base64: url, width: 1, height: 1 },
    imageId: 'i1',
    timestamp: Date.now(),
  })
  const content = [{ insert: '看' }, { insert: { image: { url, imageId: 'i1' } } }]
  const clipboard = new DataTransfer()
  copyContent(clipboard, content)
  expect(clipboard.getData('application/custom-delta')).not.toContain('token')
  // Pasting restores the full address, although the clipboard holds it without the token.
  expect(copiedContent(clipboard)).toEqual(content)
})

test('what is no still picture, or cannot be read as one, leaves as a file', async () => {
  const gif = new File(['x'], 'a.gif', { type: 'image/gif' })
  // One file that is no still picture sends the whole batch as files, so `0.png` is uploaded as
  // well.
  await composer.handle.handleFileData([...pictures(1), gif])
  await composer.handle.handleFileData([new File(['x'], 'broken.png', { type: 'image/png' })])
  expect([names(uploaded, 'file'), shown()]).toEqual([['0.png', 'a.gif', 'broken.png'], 0])
  await composer.view.setProps({ canSendMsg: false })
  await composer.handle.handleFileData([gif])
  // Still the three from above: nothing is accepted while the user may not write.
  expect(uploaded).toHaveBeenCalledTimes(3)
})

test('of a picture and a text that were copied together, the user takes one', async () => {
  const data = new DataTransfer()
  data.setData('text/plain', '表格')
  data.items.add(pictures(1)[0]!)
  const paste = async (answer: string) => {
    const event = new Event('paste', { bubbles: true, cancelable: true })
    composer.root.element.dispatchEvent(Object.assign(event, { clipboardData: data }))
    await flushPromises()
    const buttons = [...document.querySelectorAll('button')]
    // The paste itself inserts nothing; only the chosen button decides what comes in.
    buttons.find(({ textContent }) => textContent?.trim() === answer)!.click()
    await flushPromises()
  }
  await paste('保留文字')
  expect([composer.root.text(), shown()]).toEqual(['表格', 0])
  await paste('保留图片')
  await vi.waitFor(() => expect(shown()).toBe(1))
})

test('an edited picture takes the place of the former one, wherever the cursor is', async () => {
  await composer.handle.handleFileData(pictures(2))
  await composer.type('后面的字')
  const before = composer.root.findAll('img').map(image => image.attributes())
  const path = `data:image/jpeg;base64,${btoa('drawn')}`
  $eventbus.$emit('pictureEditFinished', { imageId: before[0]!.imageid!, path })
  await vi.waitFor(() => expect(composer.root.get('img').attributes('src')).not.toBe(before[0]!.src))
  // The edited picture keeps its id while its address changes, so the same picture can be found
  // and edited again.
  expect(composer.root.findAll('img').map(image => image.attributes('imageid'))).toEqual(
    before.map(({ imageid }) => imageid),
  )
  expect(composer.root.text()).toContain('后面的字')
  // The new address must lead to the drawn file, not to the one it replaced.
  const { file } = imageMap.get(composer.root.get('img').attributes('src')!)!
  expect(await (file as File).text()).toBe('drawn')
})
