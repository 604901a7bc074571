/*
 * Mounts the strip on top of a group's chat over a faked card service and checks titles, folding,
 * closing, reloading and the page a card opens. The group is `group_7_51`, which the service knows
 * as 51. Storage is emptied before each test but not within one, so a second mount shows what was
 * remembered. The strip starts folded, and each test unfolds it before reading titles.
 */
import { enableAutoUnmount, flushPromises, mount } from '@vue/test-utils'
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { appConfig } from '#common/appConfig'
import { deploymentSettings } from '#common/deployment'
import { $eventbus } from '#common/eventbus'
import { pageActions } from '#common/pageActions'
import { storage } from '#common/storage'
import { ServiceError, serviceApi } from '#http'
import { common } from '#http/common'
import { messageStage } from '#web/message/testing/messageStage'
import FsStickCard from './FsStickCard.vue'

// Plain elements that render their slots, so that the cards can be found without the carousel at
// work.
vi.mock('swiper/vue', () => ({
  Swiper: { template: '<div><slot /></div>' },
  SwiperSlide: { template: '<article><slot /></article>' },
}))

enableAutoUnmount(afterEach)
// Runs after a failing test too, so that faked timers do not reach the next one.
afterEach(() => vi.useRealTimers())

let stage: ReturnType<typeof messageStage>
const list = vi.spyOn(serviceApi.group, 'getGroupStickCardList')
const content = vi.spyOn(serviceApi.group, 'getStickCardInfo')
/**
 * Out of order, with one number as text, a tie and a fourth entry: the list must sort by value and
 * stop at three.
 */
const ranking = { 甲: 5, 乙: '9', 丙: 9, 丁: 1 }
const card = {
  titleZone: { text: '排行' },
  webUrl: '${domain.url}/rank',
  contentZone: [
    {
      type: 'rankBarView',
      data: { rankBarDataSet: Object.entries(ranking).map(([name, data]) => ({ name, data })) },
    },
  ],
}

beforeEach(() => {
  storage.clear()
  stage = messageStage()
  // Older than the announcement's default time of 9, which therefore stands first.
  const entry = { id: 'c1', callBackUrl: '/card/1', createTime: 5 }
  list.mockReset().mockResolvedValue({ groupId: '51', cardList: [entry] })
  content.mockReset().mockResolvedValue(card)
})

/**
 * The time is also part of the text, so that one announcement can be told from another.
 */
const announce = (ts: number, showTop = true) =>
  stage.cache.getGroupManager().updateCache({
    id: 'group_7_51',
    strong: true,
    announcement: { content: `公告${ts}`, creator: '1002.node', ts, showTop },
  })!

async function show(ts = 9) {
  const strip = mount(FsStickCard, { props: { entity: announce(ts) }, attachTo: document.body })
  await flushPromises()
  return strip
}
type Strip = Awaited<ReturnType<typeof show>>
const titles = (strip: Strip) => strip.findAll('.title').map(title => title.text())

it('shows the newest card first, and what is folded away stays so', async () => {
  const strip = await show()
  expect(titles(strip)).toEqual([])
  await strip.get('.fold').trigger('click')
  expect(titles(strip)).toEqual(['群公告', '排行'])
  expect(strip.findAll('li').map(row => row.text())).toEqual(['乙9', '丙9', '甲5'])
  // The two with 9 share the first place, and the next one is third rather than second.
  expect(strip.findAll('.mark').map(mark => mark.attributes('aria-label'))).toEqual(['01', '01', '03'])
  strip.unmount()
  // No click this time: the unfolded state came from storage.
  expect(titles(await show())).toHaveLength(2)
})

it('hides the announcement that the user has closed, and no later one', async () => {
  const opened = vi.fn()
  $eventbus.$on('openGroupAnnouncement', opened)
  const strip = await show()
  await strip.get('.fold').trigger('click')
  await strip.get('[aria-label="关闭"]').trigger('click')
  expect(titles(strip)).toEqual(['排行'])
  // The closing button lies within the card, and its click must not open the announcement as well.
  expect(opened).not.toHaveBeenCalled()
  strip.unmount()
  expect(titles(await show())).toEqual(['排行'])
  // Closed was the one of time 9. The same time stays hidden, while 12 differs from the stored one
  // and is shown.
  expect(titles(await show(12))).toEqual(['群公告', '排行'])
})

it('brings a pinned announcement back that comes while the chat is open', async () => {
  const strip = await show()
  await strip.get('.fold').trigger('click')
  await strip.get('[aria-label="关闭"]').trigger('click')
  await strip.get('.fold').trigger('click')
  // Another group's id: the strip stays as it is.
  $eventbus.$emit('onCloseGroupAnnouncement', false, 'another')
  await stage.settle()
  expect(titles(strip)).toEqual([])
  announce(20)
  $eventbus.$emit('onCloseGroupAnnouncement', false, 'group_7_51')
  await stage.settle()
  // The event has taken back the closing and unfolded the strip, which the user had folded.
  expect(titles(strip)).toEqual(['群公告', '排行'])
  expect(strip.text()).toContain('公告20')
})

it('loads the cards once for several changes, and says when one could not be loaded', async () => {
  const strip = await show()
  await strip.get('.fold').trigger('click')
  vi.useFakeTimers()
  // Fails once; the retry below gets the usual card again.
  content.mockResolvedValueOnce(new ServiceError({ code: 'x', message: '' }))
  // Three of these are for this group, each starting the wait of 700 ms anew; the one for 52 is
  // passed over.
  for (const gid of ['51', '51', '52', '51']) $eventbus.$emit('onGroupStickCardUpdate', gid)
  await vi.advanceTimersByTimeAsync(600)
  // The one call is that of the mount; 100 ms later the wait is over and the second follows.
  expect(list).toHaveBeenCalledOnce()
  await vi.advanceTimersByTimeAsync(100)
  expect(list).toHaveBeenCalledTimes(2)
  expect(strip.text()).toContain('加载失败')
  await strip.get('.state button').trigger('click')
  await vi.advanceTimersByTimeAsync(0)
  // The button asks for the content of that card, and its three ranks appear.
  expect(strip.findAll('li')).toHaveLength(3)
})

// Each row has a card's address and a pattern for the one opened: `${domain.url}/rank` becomes the
// host with `/rank`. `once` is the token given out below, and shows that the page was signed on.
it.each([
  ['at the service', '${domain.url}/rank', /^https:\/\/service.example\/rank$/],
  ['signed on', 'https://service.example/rank.html', /login\/pc\/forward.*once/],
  ['without the reader, where the service would act for him', '/group/pc/exit', /example\/group\/pc\/exit$/],
  ['elsewhere, and no token with it', 'https://evil.test/?t=${vltTmpToken}', /^https:\/\/evil.test\/\?t=\$/],
  ['as no script', 'javascript:alert(1)', /^https:\/\/service.example\//],
])('opens the page of a card %s', async (_where, webUrl, expected) => {
  appConfig.dovHost = 'https://service.example'
  deploymentSettings.ssoDomains = ['service.example', 'evil.test']
  vi.spyOn(common, 'getVltTempToken').mockResolvedValue({ vltTmpToken: 'once' } as never)
  // Gives the space a tenant, without which `openCard` does not ask for a signed-on address.
  stage.cache.getDigestManager().updateSpaceCache([{ id: '7', name: '公司', tenantId: 'home' }])
  const openLink = vi.fn()
  pageActions.openLink.ownedBy(() => Promise.resolve(openLink))
  content.mockResolvedValue({ ...card, webUrl })
  const strip = await show()
  await strip.get('.fold').trigger('click')
  // The announcement of time 9 comes first, so the application's card of time 5 is the second.
  await strip.findAll('.card')[1]!.trigger('click')
  await vi.waitFor(() => expect(openLink).toHaveBeenCalledOnce())
  expect(openLink.mock.lastCall![0].url).toMatch(expected)
})
