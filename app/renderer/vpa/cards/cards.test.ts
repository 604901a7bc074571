import { mount } from '@vue/test-utils'
import { expect, it } from 'vitest'
import { enterEnvironment } from '../environment'
import { barHeights } from '../screens/voice/barHeights'
import { nameFilter } from '../facade/names'
import { cardSurroundings } from '../testing/fakeVpa'
import { chooseCard } from './chooseCard'
import { getGreeting } from './Hello/greeting'
import Tips from './Hello/Tips.vue'
import { createWelcomeDisplayInfo } from './Hello/welcomeDisplay'
import { cardPathOf } from './map'
import { durationText } from './Media/duration'
import VideoPlayer from './Media/VideoPlayer.vue'

it.each([
  [117, {}, { path: 'Weather' }],
  ['Hello/v2/Hi', {}, { path: 'Hello/v2/Hi' }],
  [
    106,
    { data: { extendParams: { intentionName: 'uploadFiles' } } },
    { path: 'FK/UploadInvoice/UploadInvoice' },
  ],
  [106, { data: { extendParams: { intentionName: 'travelExpense' } } }, { path: '' }],
  [106, {}, 'nothing'],
  [101, { extendParams: { sceneCode: 'CommonExpense' } }, { path: 'FK/FKSimpleText' }],
  [101, { data: { extendParams: { intentionName: 'other' } } }, { path: 'SimpleText' }],
  [999, {}, 'unknown'],
])('finds the card of model %j with %j', (model, data, card) => {
  expect(cardPathOf(model, data)).toEqual(card)
})

it('says what is missing in the place of a card that it has not', async () => {
  const text = async (modelID: number | string) => {
    const card = await chooseCard({ id: 'a', data: { modelID } })
    return card && 'text' in card.props && card.props.text
  }
  expect(await text(999)).toBe("modelID [999] can't find local component.")
  expect(await text('1')).toBe('Loading component card fail. modelID [1] ')
})

it('turns the pages of suggestions around what is pinned', () => {
  const items = ['A', 'B', 1, 2, 3, 4, 5, 6, 7].map(name => ({ name, isTop: typeof name === 'string' }))
  const names = (index: number) => createWelcomeDisplayInfo(items, index, 5).list.map(({ name }) => name)
  const next = (index: number) => createWelcomeDisplayInfo(items, index, 5).nextIndex
  expect([names(0), names(3), names(6)]).toEqual([
    ['A', 'B', 1, 2, 3],
    ['A', 'B', 4, 5, 6],
    ['A', 'B', 7],
  ])
  expect([next(0), next(3), next(6)]).toEqual([3, 6, 0])
})

it('greets by the hour, names by whole characters, and tells how long a sound is', () => {
  expect([5, 6, 12, 18].map(hour => getGreeting('zhs', hour))).toEqual([
    '凌晨好',
    '上午好',
    '下午好',
    '晚上好',
  ])
  expect([nameFilter('欧阳𠮷', true), nameFilter('李四'), nameFilter('')]).toEqual(['阳𠮷', '四', ''])
  expect([NaN, Infinity, 0.4, 5, 65, 600, 3600, 3725].map(durationText)).toEqual([
    '',
    '',
    '',
    '5"',
    `1'05"`,
    `10'00"`,
    `1:00'00"`,
    `1:02'05"`,
  ])
  expect(barHeights(0)).toEqual(Array.from({ length: 22 }, () => 5))
  expect(barHeights(20, () => 0).slice(0, 8)).toEqual([5, 20, 20, 20, 40, 40, 40, 40])
})

it.each([
  ['fr_FR', 'Vous pouvez me demander comme ça'],
  ['ja-JP', 'このように私に尋ねることができます'],
  ['de', 'You can ask me like this'],
])('suggests questions in the language of the page: %s', (language, title) => {
  enterEnvironment({ language })
  const props = { id: 'a', data: { data: { promptArray: ['1 < 2 ?'] } } }
  expect(mount(Tips, { props, global: cardSurroundings().global }).text()).toBe(`${title}1 < 2 ?`)
})

it.each([
  ['', 1],
  ['发布会回放', 2],
])('shows a video below its text, where it has one: "%s"', (text, bubbles) => {
  const props = { id: 'a', modelID: 28, data: { text, showData: { video: 'https://a.example/v.mp4' } } }
  const card = mount(VideoPlayer, { props, global: cardSurroundings().global })
  expect(card.findAll('.bubble')).toHaveLength(bubbles)
})
