/*
 * Checks the message menu from the outside: a message is made on a stage, the real menu is opened
 * in the document, and an item is clicked by its label. What follows is read from the text of the
 * page, from the emit mock, or from spies on the message cache and the services. A new stage is
 * built before each test, so messages and answers must be made inside a test and not while the
 * file loads.
 */
import { afterEach, beforeEach, expect, it, test, vi } from 'vitest'
import { $eventbus } from '#common/eventbus'
import type { ForwardTarget } from '#common/actions/forwarding'
import { pageActions } from '#common/pageActions'
import { ServiceError, serviceApi } from '#http'
import { KWIMCache } from '#im/cache'
import type { IMMessage } from '#im/cache/messages/message'
import type { MenuContext, MessageContentProps } from '../records'
import { messageStage } from '../testing/messageStage'
import { revokeMessage } from '../revokeMessage'
import { useMessageMenu } from './useMessageMenu'

let stage: ReturnType<typeof messageStage>
beforeEach(() => {
  stage = messageStage()
})
afterEach(() => {
  // The menu and the spies outlive a test unless they are removed here.
  $eventbus.$emit('closeMenu')
  vi.restoreAllMocks()
})

/**
 * One mock serves all tests of the file, so its calls are wiped after each; otherwise a later
 * not.toHaveBeenCalled would see old ones.
 */
const emit = vi.fn()
afterEach(() => emit.mockReset())

/** Answers the open question. */
const pressOk = () =>
  [...document.querySelectorAll('button')].find(({ textContent }) => textContent?.trim() === '确定')?.click()

/**
 * Reads the whole page, so questions and alerts are found as well as toasts. A text that is still
 * showing from an earlier step matches too, which is why steps that expect silence come first.
 */
const toast = () => document.body.textContent

/** The labels of the menu. */
async function open(message: IMMessage, props: Partial<MessageContentProps> = {}, context?: MenuContext) {
  // Some tests open several menus in a row; the last one is closed first so that its items are not
  // taken for those of the new one.
  $eventbus.$emit('closeMenu')
  const copy = vi.fn()
  const menu = useMessageMenu({ message, ...props }, emit, { copy })
  await menu.contextMenu({ pageX: 10, pageY: 10 }, context)
  return stage.menu()
}

async function choose(message: IMMessage, label: string, props?: Partial<MessageContentProps>) {
  await open(message, props)
  const items = [...document.querySelectorAll<HTMLElement>('#contextMenuId button')]
  // Labels are compared whole, so 转发 does not pick a longer label that contains it. A missing item
  // fails with its label as the message.
  const item = items.find(({ textContent }) => textContent?.trim() === label)
  expect(item, label).toBeDefined()
  item!.click()
}

const picture = { contentType: 8, content: { path: 'http://a.com/p.jpg', name: 'p.jpg' } }
const article = { contentType: 16, content: { title: '周报' } }
/**
 * Goes in the third argument of stage.message, beside the sendState, and not into the message
 * data.
 */
const unsent = { sessionVersion: 0, temped: true }
/**
 * The end is counted from the clock of the cache at the moment the message is made: relay(1000) is
 * still open and offers 接龙, relay(-1) ended before it began and offers 转接龙.
 */
const relay = (effectiveTime: number) => ({
  extend: {
    customData: JSON.stringify({ isSolitaire: true, createTs: KWIMCache.clock.now(), effectiveTime }),
  },
})
const ofKind = (extend_type: string) => stage.message('theirs', { extend: { extend_type } })

// Messages are given as functions because the table is built while the file loads, before
// beforeEach has made a stage. The last column is the whole menu in order, with "-" for the
// separator. An article shows how replaces works: 分享链接 throws out what stood above it, and 删除,
// which comes later in ownItems, stays. In a panel ownItems are left out, so the same article has
// an empty menu.
test.each<[string, () => IMMessage, Partial<MessageContentProps>, string]>([
  ['a text', () => stage.message('theirs'), {}, '转发 收藏 回复 复制 - 稍后处理 删除 多选'],
  ['a text in a panel', () => stage.message('theirs'), { narrow: true }, '复制'],
  ['an own text', () => stage.message('mine'), {}, '转发 收藏 回复 复制 加急 - 撤回 稍后处理 多选'],
  [
    'an own text in a group',
    () => stage.message('mineInGroup'),
    {},
    '转发 收藏 回复 复制 加急 阅读详情 - 转接龙 撤回 稍后处理 多选',
  ],
  [
    'an own text on its way',
    () => stage.message('mine', {}, { ...unsent, sendState: 'sendStart' }),
    {},
    '复制',
  ],
  [
    'a relay',
    () => stage.message('theirsInGroup', relay(1000)),
    {},
    '转发 收藏 回复 复制 - 接龙 稍后处理 多选',
  ],
  [
    'a relay that is over',
    () => stage.message('theirsInGroup', relay(-1)),
    {},
    '转发 收藏 回复 复制 - 转接龙 稍后处理 多选',
  ],
  [
    'a picture',
    () => stage.message('theirs', picture),
    {},
    '转发 收藏 回复 复制 - 转存文库 下载 另存为 稍后处理 删除 多选',
  ],
  ['an article', () => stage.message('theirs', article), {}, '分享链接 删除'],
  ['a link', () => ofKind('shareMessage'), {}, '转发 收藏 - 稍后处理 删除 多选'],
  ['a meeting', () => ofKind('liveMessage'), {}, '转发 复制 - 稍后处理 删除'],
  ['what an application says', () => ofKind('businessMessage'), {}, '稍后处理 删除'],
  ['an article in a panel', () => stage.message('theirs', article), { narrow: true }, ''],
  [
    'what was not sent',
    () => stage.message('mine', {}, { ...unsent, sendState: 'sendError' }),
    {},
    '重新发送 删除',
  ],
  [
    'what was not uploaded',
    () => stage.message('mine', picture, { ...unsent, sendState: 'uploadError' }),
    {},
    '重新上传 删除',
  ],
  ['what only some may read', () => stage.message('theirsInGroup', { visibles: ['1001'] }), {}, '复制'],
  ['a folded text', () => stage.message('theirs'), { sourceType: 1 }, '转发'],
])('offers for %s', async (_, message, props, labels) => {
  expect((await open(message(), props)).join(' ')).toBe(labels)
})

it('leaves out what the bar has, and what the user may not do', async () => {
  const message = stage.message('theirsInGroup')
  // The context says that the bar already holds forwarding and replying, so the menu starts with
  // 收藏 and goes straight on to 复制.
  const context = { received: true, containForword: true, containReply: true }
  expect((await open(message, {}, context)).slice(0, 2)).toEqual(['收藏', '复制'])
  expect(await open(message, {}, { openUrl: 'http://a.com' })).toContain('使用默认浏览器打开')
  // A ban takes away the delivered items as a group, which leaves 复制 from the common items at the
  // top.
  stage.group.isBanned = true
  expect((await open(message))[0]).toBe('复制')
})

it('asks the owner of a group before a message of others is taken back', async () => {
  // 1001 is the user of the stage. As owner of the group they can take back what others wrote, and
  // that is the case in which revokeItem asks first.
  stage.group.owner = stage.group.get('1001')
  const message = stage.message('theirsInGroup')
  await choose(message, '撤回')
  // Nothing may be emitted while the question is open; the event goes out only after 确定.
  expect(emit).not.toHaveBeenCalled()
  expect(toast()).toContain('撤回后，群成员均看不到此消息！')
  pressOk()
  expect(emit.mock.calls).toEqual([['revokeMessage', message.id]])
})

it('says that a message was not taken back, unless it was and only the answer is missing', () => {
  const message = stage.message('mine')
  const revoke = vi.spyOn(KWIMCache.getMessageManager(), 'revokeMessage')
  // The error callback is called at once and without an argument, as for a request whose answer
  // never came.
  revoke.mockImplementation(({ error }) => error?.())
  // Marks the first message as taken back in the cache, so the failed answer is not reported. The
  // second message has no such mark and gets the toast. The order counts, since a toast shown
  // first would still be on the page.
  KWIMCache.getMessageManager().updateRevokeMessage(message.id)
  revokeMessage(message)
  expect(toast()).not.toContain('撤回失败')
  revokeMessage(stage.message('mine'))
  expect(toast()).toContain('撤回失败')
})

it('deletes on all devices after a question', async () => {
  // Replaced by a stub that does nothing, so the error callback can be called by hand further
  // down.
  const remove = vi.spyOn(KWIMCache.getMessageManager(), 'removeMessage').mockReturnValue()
  const message = stage.message('theirs')
  await choose(message, '删除')
  expect(remove).not.toHaveBeenCalled()
  pressOk()
  // The service needs the session version along with the id. The chat is 1002, the other side of a
  // private chat.
  const packetIds = [{ packetId: message.id, version: message.sessionVersion }]
  expect(remove.mock.calls).toMatchObject([[{ chatId: '1002', packetIds }]])
  remove.mock.lastCall![0].error?.({ message: '服务异常(500)' })
  expect(toast()).toContain('服务异常(500)')
})

it('takes a failed upload off the list of transfers, too', async () => {
  const removeTransferFile = vi.fn()
  const end = $eventbus.hear({ removeTransferFile })
  // sendError has to come first: the mock is not cleared between the rounds, so the call made for
  // uploadError would spoil the empty list expected for sendError.
  for (const sendState of ['sendError', 'uploadError'] as const) {
    const message = stage.message('mine', picture, { ...unsent, sendState })
    await choose(message, '删除')
    expect(removeTransferFile.mock.calls).toEqual(
      sendState === 'uploadError' ? [[{ fid: message.id, state: 'uploading' }]] : [],
    )
  }
  // The listener sits on the shared event bus, which restoring mocks does not touch.
  end()
})

it('keeps a message among the favourites', async () => {
  // Has two wordings; the user is to see text, 已满, and not the technical message.
  const failure = new ServiceError({ code: 5, message: 'x is undefined', text: '已满' })
  const add = vi.spyOn(serviceApi.collection, 'addCollections').mockResolvedValueOnce({})
  const message = stage.message('theirs')
  await choose(message, '收藏')
  // The click returns before the service has answered, so the toast has to be waited for.
  await vi.waitFor(() => expect(toast()).toContain('收藏成功'))
  expect(add.mock.calls[0]?.[0]).toMatchObject({
    favMid: '1002',
    favName: '李四',
    objId: message.id,
    objType: 170,
    favType: 6,
    content: '你好',
    memberId: '1001',
  })
  // Failures of the service arrive as a resolved ServiceError and not as a rejection, so the code
  // under test has to look at the value.
  add.mockResolvedValueOnce(failure)
  await choose(message, '收藏')
  await vi.waitFor(() => expect(toast()).toContain('已满'))
})

it('puts a message on the list of things to handle, and takes it off', async () => {
  const message = stage.message('theirs')
  // These answers come synchronously, which is why the toasts can be checked right after the click
  // without waiting.
  Object.assign(stage.answers.chat, {
    addLaterMessage: ({ success }) => success?.({ code: 200 }),
    finishLaterMessage: ({ success }) => success?.({ code: 200 }),
  } satisfies typeof stage.answers.chat)
  await choose(message, '稍后处理')
  expect(toast()).toContain('已添加到稍后处理')
  // Once the cache knows a later event for the message, the same entry is labelled 设已处理 and
  // finishes it.
  KWIMCache.getMessageManager().updateLaterEvents({ id: 'l1', messageId: message.id })
  await choose(message, '设已处理')
  expect(toast()).toContain('已处理')
  // The request carries l1, the id of the later event, and not the id of the message.
  expect(stage.askedFor('finishLaterMessage')).toMatchObject([{ id: 'l1', token: 'T' }])
})

it('tells who got what was sent on, and only those', async () => {
  // The second of the three will fail, so the two others must be named, in order, with a count of
  // 2.
  const targets: ForwardTarget[] = [
    { member_id: '1002', type: 'chat', name: '李四' },
    { id: 'g9', type: 'groupchat', groupName: '坏群' },
    { id: 'g1', type: 'groupchat', groupName: '项目组' },
  ]
  const note = vi.fn()
  // ownedBy takes an async loader that returns the action, hence the two arrows.
  pageActions.pickForwardTargets.ownedBy(async () => () => targets)
  pageActions.sendForwardNote.ownedBy(async () => note)
  vi.spyOn(KWIMCache.getMessageManager(), 'forwardMessage').mockImplementation(({ to, success, error }) =>
    to === 'g9' ? error?.() : success?.(message),
  )
  const message = stage.message('theirs')
  await choose(message, '转发')
  await vi.waitFor(() => expect(toast()).toContain('已转发给 李四、项目组共2个会话'))
  // One note for each chat that was reached, none for g9.
  expect(note).toHaveBeenCalledTimes(2)

  // slice(1, 2) leaves only g9, so nobody is reached and the toast of forwardMessage appears.
  pageActions.pickForwardTargets.ownedBy(async () => () => targets.slice(1, 2))
  await choose(message, '转发')
  await vi.waitFor(() => expect(toast()).toContain('转发失败'))
})

it('sends a relay on as its text, for nobody elsewhere can join it', async () => {
  pageActions.pickForwardTargets.ownedBy(async () => () => [{ id: 'g2', type: 'groupchat' }])
  const send = vi.spyOn(KWIMCache.getMessageManager(), 'sendMessage').mockResolvedValue()
  // The title, an empty line and the numbered entries make up the text that is expected below.
  const customData = { isSolitaire: true, title: '#接龙 羽毛球', solitaireList: [{ content: '赵六' }] }
  await choose(stage.message('theirsInGroup', { extend: { customData } }), '转发')
  await vi.waitFor(() => expect(send).toHaveBeenCalledOnce())
  expect(send.mock.calls[0]?.[0]).toMatchObject({ to: 'g2', body: { content: '#接龙 羽毛球\n\n1、赵六' } })
  // Without extend the receiver gets a plain text and no relay.
  expect(send.mock.calls[0]?.[0].body).not.toHaveProperty('extend')
})

it('sends on no file that the service refuses', async () => {
  const pick = vi.fn(() => [])
  pageActions.pickForwardTargets.ownedBy(async () => pick)
  pageActions.validateFilesForAction.ownedBy(async () => () => {
    // Has the shape from which mayForward reads its reason: permissionInfo.fullDenyMsg.
    throw { permissionInfo: { fullDenyMsg: '文件不可转发' } }
  })
  await choose(stage.message('theirs', { contentType: 15, content: '张三:你好' }), '转发')
  await vi.waitFor(() => expect(toast()).toContain('文件不可转发'))
  // The check runs before the picker, so a refusal must leave the picker unopened.
  expect(pick).not.toHaveBeenCalled()
})

it('urges only those who can be reached', async () => {
  const opened = vi.fn()
  $eventbus.$on('openDingDialog', opened)
  const may = vi.spyOn(serviceApi.ding, 'hasUrgentMessagePermission')
  const reach = vi.spyOn(serviceApi.ding, 'canReceiveUrgentMessage').mockResolvedValue({ 1002: true })
  const message = stage.message('mine')
  const permission = { messageFlag: true, phoneFlag: false }

  // This answer holds for one call. The lasting one set further down serves the later steps, where
  // a single failure is put in front of it.
  may.mockResolvedValueOnce({ urgentFlag: false, ...permission })
  // The message is from a private chat, so entityType 2 is needed for a tenant to be found;
  // without one no permission would be asked for.
  await choose(message, '加急', { entityType: 2 })
  await vi.waitFor(() => expect(toast()).toContain('您无权限对其他用户发起消息加急'))

  may.mockResolvedValue({ urgentFlag: true, ...permission })
  await choose(message, '加急', { entityType: 2 })
  await vi.waitFor(() => expect(opened).toHaveBeenCalledOnce())
  // The first argument of the event is the flag true, the second the details, with the other
  // person already chosen.
  expect(opened.mock.calls[0]?.[1]).toMatchObject({ default: ['1002'], messageId: message.id, type: 'chat' })

  const failed = (message: string) => new ServiceError({ code: 'ERR_NETWORK', message })
  may.mockResolvedValueOnce(failed('网络抖动'))
  await choose(message, '加急', { entityType: 2 })
  await vi.waitFor(() => expect(toast()).toContain('网络抖动'))
  // The permission is granted again here, so the failure comes from the second request, whether
  // the other person can be reached.
  reach.mockResolvedValueOnce(failed('网络断开'))
  await choose(message, '加急', { entityType: 2 })
  await vi.waitFor(() => expect(toast()).toContain('网络断开'))

  // A clear no gets its own wording, unlike the failed request before it.
  reach.mockResolvedValueOnce({ 1002: false })
  await choose(message, '加急', { entityType: 2 })
  await vi.waitFor(() => expect(toast()).toContain('您无权限对该用户发起消息加急'))
  $eventbus.$off('openDingDialog', opened)
})
