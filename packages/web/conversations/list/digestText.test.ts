/*
 * Checks the preview line and the full title of a conversation against a cache filled by the test
 * list. Each case writes a message into a conversation and compares both texts in one go, since
 * they take different paths for the same message. Revoked messages and the group assistant fold
 * have tests of their own, because they need more than one update.
 */
import { beforeEach, expect, it } from 'vitest'
import type { DigestUpdate } from '#im/cache'
import type { IMMessage } from '#im/cache/messages/message'
import { useCommonStore } from '#web/base'
import { groupAssistantId } from '#web/shared/shownName'
import { digestText, digestTitle } from './digestText'
import { createTestList } from './testing/createTestList'

let world: Awaited<ReturnType<typeof createTestList>>
beforeEach(async () => {
  world = await createTestList({ render: () => '' })
  // Only these two words have a translation, which is why the other expected texts stay Chinese
  // although the language is English.
  useCommonStore().update_language({ alias: 'en_US', 微笑: 'Smile', 图片: 'Picture' })
})

const shown = (id: string) => {
  const entry = world.cache.getDigestManager().get(id)!
  const { tag, isUrgent, markup } = digestText(entry)
  // Turns markup back into readable text: a drawn expression becomes its code, and a decimal
  // entity its character. Images go first, so that escaped text which only decodes to a tag is not
  // taken for one.
  const text = markup
    .replace(/<img data-text="(.*?)".*?>/g, '$1')
    .replace(/&#(\d+);/g, (_, code) => String.fromCharCode(code))
  // An exclamation mark stands for urgent. The blank after a tag stays even when no text follows
  // it.
  return [`${isUrgent ? '!' : ''}${tag ? `[${tag}] ` : ''}${text}`, digestTitle(entry)]
}

/**
 * A case without a title expects the title to equal the preview. The writer is 1002 unless from
 * names another.
 */
type Case = [
  what: string,
  id: string,
  data: IMMessage['data'],
  preview: string,
  title?: string,
  from?: string,
  update?: DigestUpdate,
]
const extend = (extend_type: string, customData?: object) => ({ extend: { extend_type, customData } })

// Several cases fix a precedence. A mention wins over a followed person, and urgent wins over a
// mention, though both versions are 5. The case of nothing at all has an empty preview but keeps
// its title, because digestTitle has no branch for that content type.
it.each<Case>([
  ['a text', '1002', {}, '第5条'],
  ['a text of a group', 'g1', {}, '李四: 第5条', '第5条'],
  ['the user’s own text', 'g1', {}, '第5条', '第5条', '1001'],
  ['a code', '1002', { content: '好[图片]' }, '好[Picture]'],
  ['a drawn expression', '1002', { content: '好[微笑]' }, '好[微笑]', '好[Smile]'],
  [
    'markup',
    'g1',
    { content: '<img src=x onerror=alert(1)>' },
    '李四: <img src=x onerror=alert(1)>',
    '<img src=x onerror=alert(1)>',
  ],
  [
    'a mention before a followed person',
    'g1',
    { atuser: ['1001'] },
    '[有人@我] 李四: 第5条',
    '第5条',
    '1002',
    { followVersion: 5 },
  ],
  ['an urgent message', '1002', {}, '![加急] 第5条', '第5条', '1002', { urgentVersion: 5, atVersion: 5 }],
  ['a red packet', '1002', { contentType: 9, content: { message: '恭喜' } }, '[红包]恭喜', '恭喜'],
  [
    'a greeting',
    '1002',
    { extend: { extend_type: 'honourMessage', content: '{{userName}}，生日快乐' } },
    '[荣耀红包]李四，生日快乐',
    '李四，生日快乐',
  ],
  ['nothing at all', '1002', { contentType: 19 }, '', '第5条'],
  [
    'a message for another member',
    'g1',
    { visibles: ['1003'], supply: { visibleType: 1 } },
    '该消息仅对王五可见',
    '该消息仅对王五可见',
    '1001',
  ],
  [
    'a prompt',
    'g1',
    extend('promptMessage', { prompt_type: 'deleteIntelligentAssistant' }),
    '该群超级群已取消，为您自动移除 AI 超级群助理',
    '第5条',
  ],
  ['what a member writes as a prompt', 'g1', extend('promptMessage', {}), '李四: 第5条', '第5条'],
  [
    'an invitation',
    '1002',
    extend('liveMessage', { senderName: '王五' }),
    '[链接]李四邀请您参加视频会议',
    '[链接]',
  ],
  ['the user’s own', '1002', extend('tencentMeeting'), '[链接]张三邀请您参加视频会议', '第5条', '1001'],
  [
    'a request to edit',
    '1002',
    extend('applyFileMessage'),
    '我向你发送了一条“在线编辑”权限申请',
    '我向你发送了一条“在线编辑”权限申请',
  ],
  [
    'a template',
    '1002',
    extend('businessTemplateMessage'),
    '[链接]通知消息',
    '不支持查看此消息，试试升级最新版或使用移动端查看',
  ],
])('previews %s', (_, id, data, preview, title = preview, from = '1002', update = {}) => {
  // Read up to 4 with a message of version 5 leaves one unread. The update of the case is spread
  // last, so it can override either value.
  world.update(id, { readedVersion: 4, message: world.message(id, 5, data, from), ...update })
  expect(shown(id)).toEqual([preview, title])
})

// In a group, a revoker who is not the sender is called the owner: 1003 taking back a message of
// 1002 gives 群主. In a single chat the sender is not looked at.
it.each([
  ['1002', { id: '1001' }, '你 撤回了一条消息'],
  ['1002', { id: '1002' }, '李四 撤回了一条消息'],
  ['g1', { id: '1002', sender: '1002' }, '[有人@我] 李四 撤回了一条消息'],
  ['g1', { id: '1003', sender: '1002' }, '[有人@我] 群主 撤回了一条消息'],
])('says in %s who took a message back: %j', (id, revoker, expected) => {
  // The translation outlives the revocation. Were it read first, Secret would show up in the
  // preview or the title.
  const message = Object.assign(world.message(id, 5), { i18n: { data: { en_US: { digest: 'Secret' } } } })
  const entry = world.update(id, { message, readedVersion: 3 })
  world.update(id, { revoker: { ...revoker, sessionVersion: 5 } })
  // Version 4 lies above the read version 3, so an unread mention remains while message 5 is taken
  // back. The preview keeps its tag, and the title never carries one.
  if (id === 'g1') entry.atVersion = 4
  expect(shown(id)).toEqual([expected, expected.replace('[有人@我] ', '')])
})

it('counts the groups with news in the group assistant, else shows the newest', async () => {
  const { cache, update, message, pass } = world
  for (const id of ['g1', 'g2']) {
    cache.getGroupManager().updateCache({ id, name: `组${id}`, strong: true, loadedInfo: true })
    cache.getProfileManager().setGroupAssistantCache({ id, type: 'groupchat', isGroupAssistant: true })
    update(id, { message: message(id, 3), readedVersion: 2 })
  }
  // With one unread message in each group, the count takes the place of the preview, while the
  // title still gives the newest text. Once both are read, the line falls back to the name and
  // text of the newest group.
  await pass(200)
  expect(shown(groupAssistantId)).toEqual(['[2个群有新消息] ', '第3条'])
  for (const id of ['g1', 'g2']) update(id, { readedVersion: 3 })
  await pass(200)
  expect(shown(groupAssistantId)[0]).toBe('[组g2]第3条')
})
