import { flushPromises, mount } from '@vue/test-utils'
import { createPinia, setActivePinia } from 'pinia'
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest'
import { createTestCache } from '#im/cache/testing/testCache'
import { pictures } from '../../pictures'
import { recordChanged } from '../../recordSignals'
import { useCommonStore } from '../../store/common'
import { type AvatarCache, type AvatarGroup, type AvatarMessage, connectAvatars } from './avatarCache'
import FsAvatar from './FsAvatar.vue'
import FsAvatarpcRoster from './FsAvatarpcRoster.vue'
import FsAvatarRoster from './FsAvatarRoster.vue'
import FsAvatarTeam from './FsAvatarTeam.vue'
import FsAvatarTodo from './FsAvatarTodo.vue'

const people: Record<string, { name: string; photo?: string }> = {}
const groups: Record<string, AvatarGroup> = {}
const slowGroups: Record<string, Promise<AvatarGroup>> = {}
const messages: { list: Record<string, AvatarMessage>; get(id: string): AvatarMessage | undefined } = {
  list: {},
  get: id => messages.list[id],
}
const account = { notifyType: 'app', getPhotoUrl: () => 'account.png' }
const getPerson = vi.fn(({ id }: { id: string }) => people[id])

beforeEach(() => {
  setActivePinia(createPinia())
  Object.assign(people, {
    1: { name: '陈晓明' },
    2: { name: '李思雨' },
    3: { name: 'Anna' },
    4: { name: '王浩' },
  })
  messages.list = {}
  getPerson.mockClear()
  const accounts = { get: () => account, updateCache: () => account }
  connectAvatars({
    getRosterManager: () => ({ updateCache: getPerson }),
    getGroupManager: () => ({ get: () => undefined, getById: async id => slowGroups[id] ?? groups[id] }),
    getPubAccountManager: () => accounts,
    getMessageManager: () => messages,
    getAssistantManager: () => ({ updateCache: () => ({ name: '文件传输助手' }) }),
    getDevicerManager: () => ({ updateCache: () => undefined }),
  } satisfies AvatarCache)
})
afterEach(() => connectAvatars())

function groupOf(...ids: string[]): AvatarGroup {
  return { name: '研发群', array: ids.map(id => ({ id })), isInnerGroup: () => false }
}

describe('a person', () => {
  it('is the one of the present id, as the record now is', async () => {
    const avatar = mount(FsAvatarRoster, { props: { id: '1', width: 36 } })
    expect(avatar.text()).toBe('晓明')
    await avatar.setProps({ id: '2' })
    expect(avatar.text()).toBe('思雨')
    people[2]!.name = '李思思'
    recordChanged(people[2]!)
    await flushPromises()
    expect(avatar.text()).toBe('思思')
  })

  it('with a name and a photo of the caller leaves the cache alone', async () => {
    const avatar = mount(FsAvatarRoster, { props: { id: '1', name: '张伟', photo: 'bad.jpg' } })
    const image = avatar.get('img')
    expect(image.classes()).not.toContain('shown')
    await image.trigger('error')
    expect(avatar.text()).toBe('张伟')
    for (const isOnline of [false, true]) {
      useCommonStore().update_on_line(isOnline)
      await flushPromises()
    }
    expect(avatar.get('img').attributes('src')).toBe('bad.jpg')
    await avatar.setProps({ photo: 'good.jpg' })
    await avatar.get('img').trigger('load')
    expect(avatar.get('img.shown').attributes('src')).toBe('good.jpg')
    expect(getPerson).not.toHaveBeenCalled()
  })

  it('of a list shows the initials where the service sends its picture for no photo', async () => {
    const avatar = mount(FsAvatarpcRoster, {
      props: { name: 'Anna', photo: 'default_avatar.jpg?v=2', size: '11' },
    })
    await avatar.get('img').trigger('load')
    expect(avatar.get('span').element.style.fontSize).toBe('11px')
    useCommonStore().update_theme_avatar(1)
    await avatar.vm.$nextTick()
    expect(avatar.get('span').element.style.color).toBe('#fff')
  })
})

describe('a group', () => {
  it.each([
    [['1', '2', '3', '4', '5'], 'fouth', '明 雨 A 浩'],
    [['1', 'robot9', '2', '3'], 'three', '明 雨 A'],
    [['1', '2'], 'double', '明 雨'],
    [['robot9', '1'], 'none', '晓明'],
    [['robot9'], 'none', ''],
  ])('of %j', async (ids, layout, text) => {
    groups.g = groupOf(...ids)
    const avatar = mount(FsAvatar, { props: { id: 'g', type: 'groupchat', width: 36 } })
    expect(avatar.get('img').attributes('src')).toBe(pictures.defaultGroup)
    await flushPromises()
    expect(avatar.text()).toBe(text)
    expect(avatar.find('.tiles').exists() ? avatar.get('.tiles').classes() : ['none']).toContain(layout)
  })

  it('follows its members, and forgets an answer that comes too late', async () => {
    let answer!: (group: AvatarGroup) => void
    slowGroups.late = new Promise(done => (answer = done))
    groups.g = groupOf('1')
    const avatar = mount(FsAvatar, { props: { id: 'late', type: 'groupchat' } })
    await avatar.setProps({ id: 'g' })
    await flushPromises()
    answer(groupOf('3'))
    await flushPromises()
    expect(avatar.text()).toBe('晓明')
    groups.g.array = [{ id: '1' }, { id: '2' }]
    recordChanged(groups.g)
    await flushPromises()
    expect(avatar.text()).toBe('明 雨')
  })

  it('that is being made shows who is picked, until its photo has loaded', async () => {
    const avatar = mount(FsAvatarTeam, { props: { name: '', isLaunchGroup: true, selectedMembers: [] } })
    const tiles = () => avatar.find('.tiles').exists()
    expect(avatar.get('img').attributes('src')).toBe(pictures.defaultTeam)
    await avatar.setProps({ selectedMembers: [{ id: '1' }, { id: '2' }], photo: 'team.jpg' })
    expect(tiles()).toBe(true)
    await avatar.get('img[src="team.jpg"]').trigger('load')
    expect(tiles()).toBe(false)
    await avatar.setProps({ photo: 'default_Group.png' })
    expect(tiles()).toBe(true)
  })
})

it('a notice shows its picture when its message arrives', async () => {
  const avatar = mount(FsAvatar, {
    props: { id: 'n', type: 'notify', pubType: 'pubaccount', messageId: 'm' },
  })
  expect(avatar.get('img').attributes('src')).toBe('account.png')
  messages.list.m = { notify: { getPhotoUrl: () => 'notice.png' } }
  recordChanged(messages)
  await flushPromises()
  expect(avatar.get('img').attributes('src')).toBe('notice.png')
  messages.list.m.notify = { author: { id: '1' }, photo: 'own.png', getPhotoUrl: () => 'own.png' }
  recordChanged(messages.list.m)
  await flushPromises()
  expect(avatar.text()).toBe('晓明')
})

it('a to-do tries its own picture once', async () => {
  const avatar = mount(FsAvatarTodo, { props: { avatar: 'gone.png' } })
  await avatar.get('img').trigger('error')
  expect(avatar.get('img').attributes('src')).toBe(pictures.todoCentre)
  await avatar.get('img').trigger('error')
  expect(avatar.findAll('img')).toHaveLength(1)
})

it('draws people of the conversations’ cache, and follows it', async () => {
  const page = { changed: recordChanged, changedList: recordChanged }
  const { cache, pass } = createTestCache({ surroundings: { page } })
  connectAvatars(cache)
  const person = cache.getRosterManager().updateCache({ id: '7', name: '张伟' })!
  const avatar = mount(FsAvatar, { props: { id: '7', type: 'chat' } })
  expect(avatar.text()).toBe('张伟')
  person.name = '张晓伟'
  cache.changed(person)
  await pass(20)
  expect(avatar.text()).toBe('晓伟')
})
