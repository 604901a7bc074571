import { createPinia, setActivePinia } from 'pinia'
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest'
import type { Router } from 'vue-router'
import type { DataSyncChannel } from '#constant/dataSync'
import { appConfig } from '#common/appConfig'
import { $eventbus } from '#common/eventbus'
import { pageActions } from '#common/pageActions'
import type { PageEvents } from '#common/pageEvents'
import { fakeShell } from '#common/testing/fakeShell'
import { storedValues } from '#common/storage'
import { ServiceError, serviceApi } from '#http'
import { createTestCache } from '#im/cache/testing/testCache'
import { DBManager, connectDatabase } from '#im/database'
import { openDatabase } from '#im/database/testing/openDatabase'
import { connectStore, useUserStore } from '#web/base'
import type { PickerResult } from '#web/shared/forwarding/targets'
import { useSessionStore } from '#web/base/store/session'
import { getGroupInfoByImGroupId } from './groupInfo'
import { getGroupInfoList } from './groupInfoSync'
import { startObservers } from './observers'

const failure = new ServiceError({ code: 1, message: '服务异常' })
const routes: unknown[] = []
const router = { replace: async (place: unknown) => void routes.push(place) } as unknown as Router
const receivers = new Map<string, (data: unknown) => void>()
let shell: ReturnType<typeof fakeShell>
let world: ReturnType<typeof createTestCache>
let end = () => {}
const opened = vi.fn<(...target: PageEvents['goToMessage']) => void>()

beforeEach(() => {
  setActivePinia(createPinia())
  connectStore()
  useUserStore().update_userinfo({ userInfo: { member_id: '1001', tenant_id: 't', vlt_user_id: 'v' } })
  world = createTestCache()
  shell = fakeShell({
    'win-show': () => {},
    'win-focus': () => {},
    'window.setFocus': () => {},
    'emit-sub': async () => {},
  })
  Object.assign(shell.korvane, {
    dataSync: {
      receive(channel: DataSyncChannel, run: (data: unknown) => void) {
        receivers.set(channel, run)
        return () => receivers.delete(channel)
      },
    },
  })
  Object.assign(globalThis, shell)
  end = startObservers(router)
  $eventbus.$on('goToMessage', opened)
  document.body.innerHTML = ''
})
afterEach(() => {
  end()
  $eventbus.$off('goToMessage', opened)
  opened.mockReset()
})

it('opens the conversation that another window means, if it is the user’s', async () => {
  const body = { type: 'switchToAgent', staffId: 's', vltUserId: 'v', tenantId: 'other' }
  shell.emit('renderers-msg-tranlate-agent', { body })
  shell.emit('renderers-msg-tranlate-agent', { body: { ...body, tenantId: 't' } })
  await vi.waitFor(() => expect(opened).toHaveBeenCalled())
  const data = {
    type: 'MESSAGE_URGENT_DETAIL',
    id: 'm',
    oppositeId: '1002',
    chatType: 'chat',
    sessionVersion: 5,
  }
  $eventbus.$emit('strongDialogCustom', { data })
  $eventbus.$emit('strongDialogCustom', { data: { ...data, type: 'OTHER' } })
  expect(opened.mock.calls).toEqual([
    [{ id: 's', type: 'pubaccount', stick: true }],
    [{ id: '1002', type: 'chat', stick: true, opt: { sessionVersion: 5, messageId: 'm' } }],
  ])
})

it('takes files from the service’s own pages in the browser, from no other', async () => {
  appConfig.dovHost = 'https://work.firm.example'
  const uploaded: unknown[] = []
  pageActions.uploadDroppedFilesToLibrary.ownedBy(
    async () =>
      async ({ dirId }) =>
        void uploaded.push(dirId),
  )
  const pages = ['https://evil.example/?work.firm.example', undefined, 'https://work.firm.example/file']
  for (const [dirId, pageAddress] of pages.entries()) {
    const body = { dirId, pageAddress, fileList: [{ path: '/home/me/.profile' }] }
    shell.emit('renderers-msg-tranlate-messages', { type: 'DRAG_UPLOAD', body })
  }
  await vi.waitFor(() => expect(uploaded).toEqual([2]))
})

it('follows the cast window until it ends', () => {
  const tell = (casting: boolean) =>
    shell.emit('renders-msg-tranlate', { type: 'casting', body: { casting } })
  tell(true)
  expect(useSessionStore().casting).toBe(true)
  end()
  tell(false)
  expect(useSessionStore().casting).toBe(true)
})

it('loads what the services know of groups in slices, and goes on after a failed one', async () => {
  const ask = vi.spyOn(serviceApi.contacts, 'getGroupInfoByImGroupId')
  ask.mockImplementation(async ({ imGroupIdList: [first = ''] }) =>
    first === 'g200' ? failure : [{ imGroupId: first, gid: 1, groupType: 3, qzId: 7, ytenantId: 't' }],
  )
  await getGroupInfoByImGroupId()
  await getGroupInfoByImGroupId(Array.from({ length: 401 }, (_, index) => `g${index}`))
  expect(ask.mock.calls.map(([{ imGroupIdList }]) => imGroupIdList.length)).toEqual([200, 200, 1])
  const groups = world.cache.getGroupManager()
  expect(groups.get('g400')).toMatchObject({ groupType: 'project', spaceId: '7' })

  // one is turned into a super group before the answer is here
  const file = openDatabase()
  connectDatabase(file.host)
  const infoOf = (imGroupId: string, superFlag: number) => ({
    imGroupId,
    gid: 1,
    groupType: 3,
    qzId: 7,
    ytenantId: 't',
    superFlag,
  })
  ask.mockClear().mockImplementationOnce(async () => {
    groups.changes.note('g1')
    return [infoOf('g1', 0), infoOf('g2', 0)]
  })
  ask.mockResolvedValue([infoOf('g1', 1)])
  await getGroupInfoByImGroupId(['g1', 'g2'])
  expect(ask.mock.calls.map(([{ imGroupIdList }]) => imGroupIdList)).toEqual([['g1', 'g2'], ['g1']])
  expect(groups.get('g1')?.superFlag).toBe(1)
  file.close()
})

it('brings the groups up to date from the last change, for each member and each database', async () => {
  const groups = Array.from({ length: 450 }, (_, index) => ({
    imGroupId: `g${index}`,
    gid: index,
    groupType: 3,
    groupLabelId: 'l1',
    qzId: 7,
    ytenantId: 't',
    businessts: index + 1,
  }))
  const ask = vi.spyOn(serviceApi.contacts, 'getInfoList').mockImplementation(async query => {
    const { pageNum, pageSize, pubts } = query
    const changed = groups.filter(({ businessts }) => businessts > Number(pubts))
    return { groupInfoList: changed.slice((pageNum - 1) * pageSize, pageNum * pageSize), version: 3 }
  })
  const labels = vi.spyOn(serviceApi.contacts, 'getGroupLabels')
  labels.mockResolvedValue({ groupLabelInfoList: [{ id: 'l1', categoryCode: 'work', labelName: '工作' }] })
  const asked = () => ask.mock.calls.splice(0).map(([{ pageNum, pubts }]) => [pageNum, pubts])
  const files = [openDatabase(), openDatabase()]
  const enter = async (file: ReturnType<typeof openDatabase>, member_id: string) => {
    connectDatabase(file.host)
    useUserStore().update_userinfo({ userInfo: { member_id } })
    await DBManager.digest.insertGropinfo({ id: 'g449' })
    await getGroupInfoList()
  }

  world.cache.getGroupManager().updateCache({ id: 'g2', name: '二组', loadedInfo: true })
  await enter(files[0]!, '1001')
  expect(asked()).toEqual([1, 2, 3, 4].map(page => [page, 0]))
  expect(files[0]!.rows('SELECT groupLabelId, spaceId FROM groupInfo')).toEqual([
    { groupLabelId: 'l1', spaceId: '7' },
  ])
  expect(world.cache.getGroupManager().keys()).toEqual(['g2'])
  expect(world.cache.getGroupManager().get('g2')?.groupLabelId).toBe('l1')

  await enter(files[0]!, '1001')
  expect([asked(), labels.mock.calls.length]).toEqual([[[1, 450]], 1])
  await enter(files[1]!, '1002')
  expect(asked()).toHaveLength(4)
  await enter(files[0]!, '1001')
  expect(asked()).toEqual([[1, 450]])

  // what could not be stored is asked for again, like what could not be loaded
  groups.push({ ...groups[0]!, businessts: 451 })
  files[0]!.engine.connection.exec('DROP TABLE groupInfo')
  await getGroupInfoList()
  ask.mockResolvedValue(failure)
  await getGroupInfoList()
  expect(storedValues.groupInfoUpdateTime()).toEqual({ 1001: 450, 1002: 450 })

  // the page asks until there is an answer
  ask.mockClear()
  $eventbus.$emit('getGroupInfoList')
  await vi.waitFor(() => expect(ask).toHaveBeenCalledOnce())
  ask.mockResolvedValue({ groupInfoList: [], version: 3 })
  await vi.waitFor(() => {
    world.clock.advance(1000)
    expect(ask).toHaveBeenCalledTimes(2)
  })
  for (const file of files) file.close()
})

describe('what another window sends on', () => {
  const members = ['1002', '1003', '1004'].map(memberId => ({ memberId, name: `Member ${memberId}` }))
  const choose = vi.fn<(result: PickerResult) => void>()
  const notice = () => document.body.textContent
  const focused = () =>
    shell.calls.filter(({ name }) => name === 'window.setFocus').map(({ args }) => args[0])

  beforeEach(() => {
    pageActions.openWebDialog.ownedBy(async () => ({ meta }) => {
      choose.mockImplementation(meta?.onConfirm as typeof choose)
      return { close() {} }
    })
  })

  async function forward(content: object) {
    choose.mockReset()
    receivers.get('dataSync.imageData')?.({ type: 'forward', content, windowId: 9 })
    await vi.waitFor(() => expect(choose.getMockImplementation()).toBeDefined())
  }

  it('reaches those whom the user chose; the notice counts who got it', async () => {
    const sent: unknown[] = []
    const messages = world.cache.getMessageManager()
    messages.sendMessage = async ({ to, contentType, body, success, error }) => {
      sent.push([to, contentType, body])
      if (to === '1003') error?.()
      else success?.(undefined as never)
    }
    await forward({ contentType: 8, path: '/p' })
    choose({ members })
    expect(sent[0]).toEqual(['1002', 8, { content: { path: '/p' } }])
    await vi.waitFor(() => expect(notice()).toContain('已转发给 Member...、Member...共2个会话'))
  })

  it('has reached nobody while a drawn picture could not be stored', async () => {
    const reached = [[], [{ id: '1003', name: '王五' }]]
    pageActions.sendImageToTargets.ownedBy(async () => () => reached.shift()!)
    for (const told of ['转发失败', '已转发给 王五']) {
      await forward({ base64: 'data:image/png;base64,' })
      choose({ members })
      await vi.waitFor(() => expect(notice()).toContain(told))
      expect(notice()?.includes('已转发')).toBe(told !== '转发失败')
    }
  })

  it('goes to nobody when all are strangers, and the window has the focus again', async () => {
    world.cache.getRosterManager().updateCache({ id: '1002' })
    world.cache.getRosterManager().updateCommonTenant({ id: '1002', hasCommonTenant: false })
    await forward({ base64: 'data:image/png;base64,' })
    choose({ members: members.slice(0, 1) })
    expect(notice()).toContain('因安全限制，部分用户可能无法接收到消息')
    expect([notice()?.includes('已转发'), focused()]).toEqual([false, [9]])
  })
})

it('saves a picture among the favourites, and tells the window that shows it', async () => {
  const save = vi.spyOn(serviceApi.collection, 'addCollections')
  const told = () =>
    shell.calls
      .filter(({ name }) => name === 'emit-sub')
      .map(({ args }) => JSON.stringify(args).match(/"message":"(.*?)"/)?.[1])
  const collect = (id: string) => receivers.get('dataSync.CollectImage')?.({ imgObj: { id } })
  world.cache.getRosterManager().updateCache({ id: '1002', name: '李四', photo: 'p' })
  world.cache.getMessageManager().updateCache({
    id: 'm1',
    type: 'chat',
    from: '1002',
    to: '1001',
    data: { contentType: 8, content: { name: 'p' } },
  })

  save.mockResolvedValueOnce({}).mockResolvedValueOnce(failure)
  for (const [index, id] of ['m1', 'm1', 'unknown'].entries()) {
    collect(id)
    await vi.waitFor(() => expect(told()).toHaveLength(index + 1))
  }
  expect(told()).toEqual(['收藏成功', '服务异常', '收藏失败'])
  expect(save.mock.calls[0]?.[0]).toMatchObject({
    favMid: '1002',
    favName: '李四',
    objId: 'm1',
    objType: 170,
    favType: 2,
  })
})
