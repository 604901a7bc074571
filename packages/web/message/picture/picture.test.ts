/*
 * Follows a picture in a message through loading, failing, copying, opening and dragging. No
 * picture is really fetched: the tests fire the error and drag events themselves and read the
 * address that the image then has. Each test of the block starts with a new stage, on which draw
 * both adds a message to the conversation and mounts it. The last test calls the address helpers
 * directly.
 */
import { enableAutoUnmount } from '@vue/test-utils'
import { afterEach, beforeEach, describe, expect, it, test, vi } from 'vitest'
import { pageFlags } from '#common/pageFlags'
import { useCommonStore } from '#web/base'
import { messageStage } from '../testing/messageStage'
import { copyPicture } from '../copyPicture'
import { appendReloadParam, buildPictureSrc } from '#web/shared/pictures/address'

// Mounted rows are taken down after each test, so that none of them reacts to what a later one
// does.
enableAutoUnmount(afterEach)

describe('in a message', () => {
  let stage: ReturnType<typeof messageStage>
  beforeEach(() => {
    stage = messageStage()
  })
  // What is given as more changes the content of the picture, not the message around it.
  const picture = (name: string, more = {}) => ({
    contentType: 8,
    content: { path: `http://a.com/${name}`, name, width: 100, height: 100, ...more },
  })
  const draw = (name: string, more = {}) =>
    stage.draw({ message: stage.message('theirs', picture(name, more)) }).get('.picture')

  it('is loaded small, then whole, and anew with a click', async () => {
    const box = draw('p.jpg')
    const image = box.get('img')
    expect(image.attributes('src')).toBe('http://a.com/p.jpg.thumb.jpg')
    // The first error leads from the small version to the whole one, which counts as loading
    // again; the second one leaves nothing to try.
    await image.trigger('error')
    expect([image.attributes('src'), box.classes()]).toEqual([
      'http://a.com/p.jpg',
      expect.arrayContaining(['loading']),
    ])
    await image.trigger('error')
    expect(box.classes()).toContain('failed')
    // Each click starts over with the small version under the next number. The two errors bring
    // the box back to failed, from where it can be clicked again.
    for (const version of [1, 2]) {
      await box.trigger('click')
      expect(image.attributes('src')).toBe(`http://a.com/p.jpg.thumb.jpg?reload=${version}`)
      await image.trigger('error')
      await image.trigger('error')
    }
    // A gif is asked for whole from the start.
    expect(draw('p.gif').get('img').attributes('src')).toBe('http://a.com/p.gif')
  })

  it('is copied as large as it was sent, and asked for again by a click, a sticker too', async () => {
    const copy = vi.spyOn(globalThis.renderer, 'cmdAsync').mockReturnValue()
    const address = 'http://a.com/download?attachId=1&mediaType='
    // Only the media type changes from 2 to 1; a reload number behind it has to survive.
    for (const end of ['2', '2&reload=1']) copyPicture(address + end)
    expect(copy.mock.calls.map(([, options]) => (options as { src: string }).src)).toEqual([
      `${address}1`,
      `${address}1&reload=1`,
    ])
    const sticker = draw('s.gif', { isSticker: true })
    // A sticker has no small version to fall back from, so a single error is enough before the
    // click.
    await sticker.get('img').trigger('error')
    await sticker.trigger('click')
    expect(sticker.get('img').attributes('src')).toBe('http://a.com/s.gif?reload=1')
  })

  it('is loaded anew when the connection is back', async () => {
    // The connection is gone before the picture is drawn, so that its return is a change the
    // picture can notice. No click is involved.
    useCommonStore().update_on_line(false)
    const image = draw('p.gif').get('img')
    await image.trigger('error')
    useCommonStore().update_on_line(true)
    await stage.settle()
    expect(image.attributes('src')).toBe('http://a.com/p.gif?reload=1')
  })

  it('is loaded whole when the service has no small version', async () => {
    // A path that is no web address is turned into one of the service, where media type 2 is tried
    // first and 1 after an error.
    const box = draw('p.jpg', { path: 'attachment-1' })
    const image = box.get('img')
    expect(image.attributes('src')).toMatch(/attachment-1.*mediaType=2/)
    await image.trigger('error')
    expect(image.attributes('src')).toMatch(/attachment-1.*mediaType=1/)
    await image.trigger('error')
    expect(box.classes()).toContain('failed')
  })

  it('opens among the pictures of its conversation, stickers and deleted ones left out', async () => {
    const { sendToPreview } = stage
    // Of these two pieces only the imageView counts as a picture.
    const views = [{ type: 'imageView', data: { path: 'http://a.com/2' } }, { type: 'textView' }]
    stage.message('mine', picture('1'))
    stage.message('theirs', picture('s', { isSticker: true }))
    // The third argument sets fields of the message itself, here the one that getAllImgs leaves
    // deleted messages out by.
    stage.message('theirs', picture('deleted'), { deleteMsg: true })
    const mixed = stage.message('mine', {
      extend: { extend_type: 'imageTextMessage', customData: { views } },
    })
    // Drawing adds the third picture to the conversation last, which gives the order 1, 2, 3
    // below.
    await draw('3').trigger('click')
    const { imgs, curImg } = sendToPreview.mock.calls[0]?.[1].body.imgData ?? {}
    expect(imgs.map(({ path }: { path: string }) => path)).toEqual(
      [1, 2, 3].map(name => `http://a.com/${name}`),
    )
    // A picture from between texts goes by the id of the message that holds it.
    expect(imgs[1].id).toBe(mixed.id)
    expect(curImg).toMatchObject({ path: 'http://a.com/3', from: { id: '1002', name: '李四' } })

    // Forgets the call made above, which would otherwise hide whether the sticker opened anything.
    sendToPreview.mockClear()
    await draw('s', { isSticker: true }).trigger('click')
    expect(sendToPreview).not.toHaveBeenCalled()
  })

  it('becomes a file where it is dropped', async () => {
    const setData = vi.fn()
    const image = draw('p.jpg').get('img')
    await image.trigger('dragstart', { dataTransfer: { setData } })
    expect(pageFlags.isDomDragging).toBe(true)
    // The second entry is the one that makes a file of the drop: type, file name and address,
    // parted by colons. The address is that of the whole picture although the small one is shown.
    expect(setData.mock.calls[1]).toEqual([
      'DownloadURL',
      'application/octet-stream:p.jpg:http://a.com/p.jpg?DRAG=PC',
    ])
    // The flag holds for the whole page, so it has to fall again when the drag ends.
    await image.trigger('dragend')
    expect(pageFlags.isDomDragging).toBe(false)
  })
})

test('asks for a picture again under another address', () => {
  messageStage()
  // An address with a query gets &, and version 0 leaves the address as it is.
  const addresses = [appendReloadParam('http://a/b?c=1', 1), appendReloadParam('http://a/b', 0)]
  expect(addresses).toEqual(['http://a/b?c=1&reload=1', 'http://a/b'])
  // Once the small version has failed, the number goes onto the whole address.
  expect(buildPictureSrc({ path: 'http://a/b', isThumbSrcError: true, reloadVersion: 2 })).toBe(
    'http://a/b?reload=2',
  )
})
