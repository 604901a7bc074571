/*
 * Tests the sticker loader, the search and the mounted expression panel against spied service
 * calls. Each test starts with empty storage, a new user store and the same answers: album "cats"
 * holds two stickers, album "lost" fails, and there is one favourite. Since loader and panel meet
 * in storage, a test fills it with refresh before it mounts the panel.
 */
import { flushPromises, mount } from '@vue/test-utils'
import { createPinia, setActivePinia } from 'pinia'
import { beforeEach, expect, test, vi } from 'vitest'
import { storage } from '#common/storage'
import { FakeClock } from '#common/testing/fakeClock'
import { ServiceError, serviceApi } from '#http'
import type { StickerRecord } from '#http/sticker'
import { createTestCache } from '#im/cache/testing/testCache'
import { connectStore, useUserStore } from '#web/base'
import { createAlbumLoader, findStickers, storedAlbums } from './albums'
import ExpressionBar from './ExpressionBar.vue'

const failure = new ServiceError({ code: 'ERR_NETWORK', message: '网络异常' })
const sticker = (id: string, name = id): StickerRecord => ({
  id,
  name,
  description: `${name}!`,
  thumbImage: `https://a.cn/${id}.png`,
  originImage: `https://a.cn/${id}.gif`,
})

const askAlbums = vi.spyOn(serviceApi.sticker, 'getAvailableAlbums')
const askAlbum = vi.spyOn(serviceApi.sticker, 'getAlbumInfo')
const askFavorites = vi.spyOn(serviceApi.sticker, 'getFavoriteStickers')

beforeEach(() => {
  storage.clear()
  setActivePinia(createPinia())
  connectStore()
  useUserStore().update_userinfo({ userInfo: { member_id: '1001' } })
  createTestCache()
  // Calls are counted on this spy alone, so its count goes back to zero here; the other two just
  // get their usual answers back after a test has changed them.
  askAlbums.mockReset().mockResolvedValue({ emoticonAlbumList: [{ albumId: 'cats' }, { albumId: 'lost' }] })
  askFavorites.mockResolvedValue([sticker('own', 'Hi')])
  askAlbum.mockImplementation(async albumId =>
    albumId === 'cats' ? { albumId, emoticonList: [sticker('c1', 'Hi'), sticker('c2', 'a.c')] } : failure,
  )
})

test('albums are fetched once a day; after a failure with the next chance', async () => {
  const clock = new FakeClock()
  // The loader starts with a last request time of 0 and does nothing within a day of that, so a
  // clock close to zero would hold back even the first request.
  clock.advance(1e12)
  const loader = createAlbumLoader(clock)
  askAlbums.mockResolvedValueOnce(failure)
  await loader.refresh()
  expect([storedAlbums(), loader.expressionContent.value]).toEqual([[], undefined])
  await loader.refresh()
  // 23 hours after the answered request the loader does not ask, so the count stays at 2: the
  // failed request and its repetition.
  clock.advance(23 * 3600_000)
  await loader.refresh()
  expect(askAlbums).toHaveBeenCalledTimes(2)
  expect(storedAlbums()).toHaveLength(2)
  // "lost" failed and had no earlier copy in storage, so it gets no key at all.
  expect(Object.keys(loader.expressionContent.value!)).toEqual(['cats', 'favorite'])
  // This makes exactly 24 hours. The loader waits only while less than a day has passed, so it
  // asks again.
  clock.advance(3600_000)
  askAlbum.mockResolvedValue(failure)
  askFavorites.mockResolvedValue(failure)
  await loader.refresh()
  expect(askAlbums).toHaveBeenCalledTimes(3)
  // what could not be had again stays
  expect(Object.keys(loader.expressionContent.value!)).toEqual(['cats', 'favorite'])
})

test('a sticker that was added while the albums were on their way stays', async () => {
  const loader = createAlbumLoader()
  let answer!: (favorites: StickerRecord[]) => void
  // The favourites stay unanswered until the test calls answer, which leaves time to add a sticker
  // in between.
  askFavorites.mockReturnValueOnce(new Promise(done => (answer = done)))
  const refreshed = loader.refresh()
  // Lets refresh get past the album list, so that the favourites are truly being waited for.
  await flushPromises()
  loader.addFavorite(sticker('new'))
  answer([sticker('own')])
  await refreshed
  // The answer holds only "own", so the loader puts the added "new" in front of it.
  expect(loader.expressionContent.value?.favorite?.map(({ id }) => id)).toEqual(['new', 'own'])
})

test('a sticker is offered for its whole name or description alone', async () => {
  const loader = createAlbumLoader()
  await loader.refresh()
  const found = (keyword: string) =>
    findStickers(loader.expressionContent.value!, keyword).map(({ id, albumId }) => `${albumId} ${id}`)
  // "hi" meets the name and "HI!" the description of c1, both without regard to case. The
  // favourite "own" is called "Hi", too, but is not searched. "abc" finds nothing, since the dot
  // in "a.c" is no wildcard.
  expect(['hi', 'HI!', 'h', '', 'a.c', 'abc', 'Hi there'].map(found)).toEqual([
    ['cats c1'],
    ['cats c1'],
    [],
    [],
    ['cats c2'],
    [],
    [],
  ])
})

test('the panel keeps the ten expressions that were taken last, and gives stickers their album', async () => {
  await createAlbumLoader().refresh()
  const panel = mount(ExpressionBar, { props: { shown: true, pageY: 500 } })
  const codes = panel.findAll('.emoji').map(emoji => emoji.attributes('aria-label'))
  // Eleven different expressions push out the first, index 0. Taking 5 again moves it to the front
  // instead of listing it twice, which leaves 5, 10, 9, 8, 7, 6, 4, 3, 2, 1.
  for (const index of [...Array(11).keys(), 5]) await panel.findAll('.emoji')[index]!.trigger('click')
  // A second panel is mounted to read the list from storage as a later visit would.
  const recent = mount(ExpressionBar, { props: { shown: true, pageY: 500 } }).findAll('section')[0]!
  const last = [5, 10, 9, 8, 7, 6, 4, 3, 2, 1].map(index => codes[index])
  expect(recent.findAll('.emoji').map(emoji => emoji.attributes('aria-label'))).toEqual(last)
  expect(panel.emitted('editContent')!.at(-1)).toEqual([codes[5]])

  await panel.findAll('.tab')[2]!.trigger('click')
  await panel.findAll('.sticker')[0]!.trigger('click')
  // This click follows the first at once, so only c1 may be sent.
  await panel.findAll('.sticker')[1]!.trigger('click')
  await flushPromises()
  expect(panel.emitted('sendExpressionMessage')).toMatchObject([[{ id: 'c1', albumId: 'cats' }]])
})
