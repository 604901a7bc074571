import { flushPromises } from '@vue/test-utils'
import Quill from 'quill'
import { afterEach, beforeEach, describe, expect, test, vi } from 'vitest'
import { $eventbus } from '#common/eventbus'
import { keptRecords } from '#common/keptRecords'
import { pageActions } from '#common/pageActions'
import { ServiceError } from '#http'
import { confirm, useMainStore, useUserStore } from '#web/base'
import { imageMap } from '#web/message/writing/imageMap'
import type { ComposerDraft, ComposerImage } from '#web/message/writing/records'
import { conversationChosen } from './focusTurn'
import { type TestComposer, mountComposer } from './testing/mountComposer'

const [backspace, enter, escape, space, left, down, remove] = [8, 13, 27, 32, 37, 40, 46]

let composer: TestComposer
beforeEach(async () => {
  composer = await mountComposer()
})
afterEach(() => composer.view.unmount())

const editor = () => Quill.find(composer.root.element.parentElement!) as Quill
const text = () => composer.view.get('.ql-editor').element.textContent
const contents = async () => (await composer.sent()).map(({ content }) => content)

describe('the keyboard', () => {
  const [ctrlKey, altKey, shiftKey] = [{ ctrlKey: true }, { altKey: true }, { shiftKey: true }]
  test.each([
    [true, {}, 'sent'],
    [true, ctrlKey, 'a\n'],
    [true, shiftKey, 'a\n'],
    [true, altKey, 'a\n'],
    [false, ctrlKey, 'sent'],
    [false, altKey, 'a\n'],
    [false, {}, 'a\n'],
    [false, shiftKey, 'a\n'],
  ])('with Enter to send %o, Enter with %o gives %j', async (sendMsgShortcuts, modifiers, result) => {
    useUserStore().update_user_setting({ sendMsgShortcuts })
    await composer.type('a')
    await composer.press(enter, { key: 'Enter', ...modifiers })
    expect(await contents()).toEqual(result === 'sent' ? ['a'] : [])
    const lines = composer.root.findAll('p').map(line => line.text())
    expect(lines).toEqual(result === 'sent' ? [''] : ['a', ''])
  })

  test('an Enter that ends the work of an input method sends nothing', async () => {
    await composer.type('ni')
    await composer.press(229, { key: 'Enter' })
    await composer.type('  ')
    expect(await contents()).toEqual([])
  })

  test('what somebody typed is deleted letter by letter', async () => {
    await composer.open('g1')
    for (const typed of ['[备注说明]', 'list[n]', 'me@example.com ', '[微笑', '@李四 ']) {
      await composer.type(typed)
      expect(await composer.press(backspace)).toBe(false)
    }
  })

  test('what was put in as a whole is deleted as a whole, one at a time', async () => {
    await composer.open('g1')
    $eventbus.$emit('atSomeBody', { id: '1004', name: 'Li Na' }, '小李')
    await composer.type('[微笑]')
    expect(text()).toBe('@Li Na_小李 [微笑]')
    await composer.press(backspace)
    expect(text()).toBe('@Li Na_小李 ')
    await composer.press(left)
    await composer.type('请')
    expect(text()).toBe('请@Li Na_小李 ')
    expect(await composer.press(backspace)).toBe(false)
    expect(await composer.press(remove)).toBe(true)
    expect(text()).toBe('请')
  })
})

test('a text stays where it is while the header names another conversation', async () => {
  const header = document.createElement('header')
  header.className = 'chat-header'
  header.dataset.chat = '1003'
  composer.view.element.classList.add('chat-pane')
  composer.view.element.append(header)
  await composer.type('给李四')
  await composer.press(enter, { key: 'Enter' })
  expect([await contents(), text()]).toEqual([[], '给李四'])
  header.dataset.chat = '1002'
  await composer.press(enter, { key: 'Enter' })
  expect(await contents()).toEqual(['给李四'])
})

describe('mentions', () => {
  beforeEach(() => composer.open('g1'))
  const names = () => composer.view.findAll('.member').map(member => member.text())

  test('are picked by a part of the name, and count while they stand in the text', async () => {
    await composer.type('@')
    expect(names()).toEqual(['Li Na', '李四', '王五'])
    await composer.type('li')
    expect(names()).toEqual(['Li Na', '李四'])
    await composer.press(down)
    await composer.press(enter)
    expect(text()).toBe(' @李四 ')
    await composer.type('@王')
    await composer.press(enter)
    await composer.press(backspace)
    await composer.type('看一下 @王五')
    await composer.press(escape)
    await composer.press(enter)
    expect(await composer.sent()).toMatchObject([
      { to: 'g1', atuser: ['1002'], content: ' @李四  看一下 @王五' },
    ])
  })

  test('go by names as they are written, and leave the rest of the sentence alone', async () => {
    join('1005', 'Émilie Le Roux')
    for (const typed of ['@emilie', '@Émilie ', '@Émilie Le R', '@le roux', '@LI NA', '@Li Si']) {
      await composer.type(typed)
      expect({ typed, found: names().length }).toEqual({ typed, found: 1 })
      await composer.press(enter)
      await composer.type('见')
      await composer.press(enter)
    }
    const ids = ['1005', '1005', '1005', '1005', '1004', '1002']
    expect((await composer.sent()).map(({ atuser }) => atuser)).toEqual(ids.map(id => [id]))
    for (const typed of ['@李四 ', '@李四 明天来', 'me@li.cn Li Na', '@ li', '@Li Na li']) {
      await composer.type(typed)
      expect({ typed, found: names() }).toEqual({ typed, found: [] })
      await composer.press(enter)
    }
    expect(await composer.sent()).toHaveLength(5)
  })

  test('offer a whole name before a longer one that begins like it', async () => {
    join('1005', 'Li Na van Dyk')
    await composer.type('@li na ')
    expect(names()).toEqual(['Li Na', 'Li Na van Dyk'])
    await composer.press(enter)
    expect([text(), names()]).toEqual([' @Li Na ', []])
  })

  test('find 吕 by "lu" as well as by "lv"', async () => {
    join('1005', 'Calvin')
    join('1006', '吕方')
    join('1007', '卢俊')
    await composer.type('@lu')
    expect(names()).toEqual(['卢俊', '吕方'])
    await composer.type('fang')
    expect(names()).toEqual(['吕方'])
    await composer.press(enter)
    await composer.type('@lv')
    expect(names()).toEqual(['Calvin', '吕方'])
  })

  test('stay away behind a blank once Escape has closed their list', async () => {
    await composer.type('@li')
    await composer.press(escape)
    await composer.type(' ')
    expect(names()).toEqual([])
    await composer.type('@li')
    await composer.type(' ')
    expect(names()).toEqual(['Li Na'])
  })

  /** As the browser tells it, with the page's clipboard. */
  async function use(type: 'cut' | 'paste', clipboardData: DataTransfer) {
    const event = new Event(type, { bubbles: true, cancelable: true })
    composer.root.element.dispatchEvent(Object.assign(event, { clipboardData }))
    await flushPromises()
  }
  test('stay part of the text that is deleted and brought back, or cut and pasted, also elsewhere', async () => {
    await composer.type('请 @李')
    await composer.press(enter)
    await composer.type('看')
    const clipboard = new DataTransfer()
    // a moment after the last letter
    editor().setSelection(0, editor().getLength())
    editor().deleteText(0, editor().getLength(), 'user')
    editor().history.undo()
    expect(text()).toBe('请  @李四 看')
    editor().setSelection(0, editor().getLength())
    await use('cut', clipboard)
    expect(text()).toBe('')
    await use('paste', clipboard)
    await composer.press(enter)
    await composer.open('1003')
    await use('paste', clipboard)
    await composer.press(enter)
    expect(await composer.sent()).toMatchObject([
      { atuser: ['1002'], content: '请  @李四 看' },
      { to: '1003' },
    ])

    const forged = new DataTransfer()
    const spoken = { insert: '@大家 ', attributes: { mention: 'im_atall 大家' } }
    forged.setData('application/custom-delta', JSON.stringify([spoken]))
    await composer.open('g1')
    await use('paste', forged)
    await composer.press(enter)
    expect((await composer.sent())[0]?.atuser ?? []).toEqual([])
  })

  test('of several at once stand in the order in which they were ticked, and leave with the next Enter', async () => {
    composer.group.memberAtAll = true
    await composer.type('@')
    await composer.press(enter, { ctrlKey: true })
    expect(names()).not.toContain('所有人')
    const tick = async (name: string) => {
      await composer.view
        .findAll('.member')
        .find(member => member.text() === name)!
        .trigger('click')
    }
    for (const name of ['王五', '李四', '李四']) await tick(name)
    await composer.press(space)
    await composer.press(enter)
    expect([text(), names(), await composer.sent()]).toEqual([' @王五 @Li Na ', [], []])
    await composer.press(enter)
    expect(await composer.sent()).toMatchObject([{ atuser: ['1003', '1004'] }])
  })

  const join = (id: string, name: string) => {
    composer.cache.getRosterManager().updateCache({ id, name })
    const members = [{ id, joinDate: 9 }]
    composer.cache.getGroupManager().updateCache({ id: 'g1', strong: true, members })
  }

  test('reach who is marked, also when somebody joins the group meanwhile', async () => {
    await composer.type('@')
    await composer.press(down)
    join('1005', 'An')
    await composer.pass(20)
    await flushPromises()
    expect(names()).toEqual(['An', 'Li Na', '李四', '王五'])
    await composer.press(enter)
    expect(text()).toBe(' @李四 ')
  })

  test('reach one of two members with the same name', async () => {
    join('1005', '李四')
    await composer.type('请')
    for (const place of [0, 1]) {
      await composer.press(backspace)
      await composer.type('@李')
      await composer.view.findAll('.member')[place]!.trigger('click')
    }
    await composer.press(enter)
    expect(await composer.sent()).toMatchObject([{ atuser: ['1005'] }])
  })

  test('do not reach a robot that is switched off', async () => {
    const id = 'a-robot-1'
    composer.cache.getGroupManager().updateCache({ id: 'g1', strong: true, members: [{ id, name: '值班' }] })
    const robot = { robotUserId: id, robotId: '1', robotName: '值班', enableFlag: 0 }
    await composer.view.setProps({ replyRobotList: [robot] })
    await composer.type('@')
    await composer.view.findAll('.member')[0]!.trigger('click')
    expect([text(), document.body.textContent]).toEqual([
      '@',
      expect.stringContaining('该机器人已从群机器人管理节点关闭，无法使用'),
    ])
  })

  test('everybody is offered to those who may, and nobody hinders a text from leaving', async () => {
    composer.group.memberAtAll = true
    await composer.type('@')
    expect(names()[0]).toBe('所有人')
    await composer.press(enter)
    await composer.press(enter)
    await composer.type('a@b.cn')
    expect(names()).toEqual([])
    await composer.press(enter)
    expect(await composer.sent()).toMatchObject([{ atuser: ['im_atall'] }, { content: 'a@b.cn' }])
  })

  test('a draft calls nobody once its writer may no longer call everybody', async () => {
    Object.assign(composer.group, { memberAtAll: true, loadedMember: true })
    await composer.type('@')
    await composer.press(enter)
    composer.group.memberAtAll = false
    await composer.press(enter)
    expect(await composer.sent()).toMatchObject([{ content: ' @所有人 ', atuser: [] }])
  })
})

describe('drafts', () => {
  const drafts = () => useMainStore().getDrafts

  test('wait in their conversation with text and mentions', async () => {
    await composer.open('g1')
    $eventbus.$emit('atSomeBody', { id: '1002', name: '李四' })
    await composer.type('到了吗\n')
    await composer.open('1003')
    expect([text(), drafts().g1]).toMatchObject(['', { content: '@李四 到了吗', atUser: { 1002: '李四' } }])
    await composer.type(' \n')
    await composer.open('g1')
    expect([text(), drafts()]).toEqual(['@李四 到了吗', {}])
    await composer.press(enter)
    expect(await composer.sent()).toMatchObject([{ content: '@李四 到了吗\n', atuser: ['1002'] }])
  })

  test('keep their place in the list while nobody writes on', async () => {
    const since = () => drafts()['1002']!.dateline!
    await composer.type('稍后说')
    await composer.open('1003')
    const first = since()
    for (const [more, moves] of [
      ['', false],
      ['！', true],
    ] as const) {
      await composer.pass(1000)
      await composer.open('1002')
      if (more) await composer.type(more)
      await composer.open('1003')
      expect(since() > first).toBe(moves)
    }
  })

  test('outlive a time in which nobody may write', async () => {
    await composer.type('稍后说')
    await composer.open('1003')
    await composer.view.setProps({ canSendMsg: false })
    await composer.open('1002')
    expect([text(), composer.view.text()]).toEqual(['稍后说', expect.stringContaining('禁止给此用户发消息')])
    expect(composer.root.attributes('contenteditable')).toBe('false')
    await composer.open('1003')
    await composer.open('1002')
    await composer.view.setProps({ canSendMsg: true })
    expect(text()).toBe('稍后说')
  })
})

test('a conversation is opened to be written in, unless its pane came when the user was writing elsewhere', async () => {
  const search = document.body.appendChild(document.createElement('input'))
  conversationChosen()
  search.focus()
  await composer.open('1003')
  await flushPromises()
  expect(document.activeElement).toBe(search)
  conversationChosen()
  await composer.open('1002')
  await flushPromises()
  expect(document.activeElement).toBe(composer.root.element)
})

test('a relay is offered for what looks like a list of people', async () => {
  await composer.open('g1')
  for (const [more, isOffered] of [
    ['聚餐\n10', false],
    ['、张三', true],
  ] as const) {
    await composer.type(more)
    expect(composer.view.find('.relay-hint').exists()).toBe(isOffered)
  }
})

test('a group that is muted while it is open takes no text until that ends, and keeps what was written', async () => {
  async function mute(banned: boolean) {
    composer.cache.getGroupManager().updateCache({ id: 'g1', banned, strong: true })
    await composer.pass(20)
    await flushPromises()
    return [composer.view.text().includes('禁言中'), composer.root.attributes('contenteditable'), text()]
  }
  await composer.open('g1')
  await composer.type('还在写')
  expect(await mute(true)).toEqual([true, 'false', '还在写'])
  // the user still types, and scrolls no list with it
  expect(composer.view.element.contains(document.activeElement)).toBe(true)
  expect(await mute(false)).toEqual([false, 'true', '还在写'])

  await composer.open('1002')
  await mute(true)
  await composer.open('g1')
  const search = document.body.appendChild(document.createElement('input'))
  search.focus()
  await mute(false)
  expect(document.activeElement).toBe(search)

  await mute(true)
  confirm({ message: '确定退出？' })
  await flushPromises()
  const answer = document.querySelector<HTMLElement>('[role=alertdialog] button:focus')!
  await mute(false)
  expect(document.activeElement).toBe(answer)
  answer.click()
})

test('short answers are offered to who has not answered yet, and only stand in the text', async () => {
  const say = async (id: string, inSeconds: number) => {
    const data = { content: '好了吗？', contentType: 2 }
    const dateline = Date.now() + inSeconds * 1000
    composer.cache
      .getMessageManager()
      .updateCache({ id, type: 'chat', from: '1002', to: '1001', dateline, data })
    await composer.pass(20)
    await flushPromises()
  }
  const isOffered = () => composer.view.find('.smart-reply').exists()
  expect(isOffered()).toBe(false)
  await say('m1', -60)
  await composer.view.get('.smart-reply .offer').trigger('click')
  expect(composer.view.get('.replies .title').text()).toBe('快捷回复')
  for (const answer of ['收到', '谢谢']) {
    await composer.view.get(`.reply[title=${answer}]`).trigger('click')
    expect([text(), await contents()]).toEqual([answer, []])
  }
  await composer.press(enter)
  expect(await contents()).toEqual(['谢谢'])
  await composer.type('还有')
  await say('m2', 60)
  expect(isOffered()).toBe(false)
  editor().setText('', 'user')
  await flushPromises()
  expect(isOffered()).toBe(true)
  await composer.view.setProps({ isReplying: true })
  expect(isOffered()).toBe(false)
})

describe('an answer', () => {
  const messages = () => composer.cache.getMessageManager()
  const revoke = (id: string) => {
    messages().updateRevokeMessage(id, '1002', '1002')
    $eventbus.$emit('cancelReplyMessage', id)
  }
  async function quotesOnEnter() {
    await composer.press(enter)
    return JSON.stringify(await composer.sent()).includes('几点？')
  }
  beforeEach(async () => {
    const data = { content: '几点？', contentType: 2 }
    messages().updateCache({ id: 'm1', type: 'chat', from: '1002', to: '1001', sessionVersion: 1, data })
    $eventbus.$emit('replyMessage', { id: 'm1' })
    await composer.type('三点')
  })

  test('stays one when another message is taken back', async () => {
    revoke('m2')
    expect(await quotesOnEnter()).toBe(true)
  })

  test('does not quote what was taken back while it waited as a draft', async () => {
    await composer.open('1003')
    messages().removeMessageListExcept()
    revoke('m1')
    await composer.open('1002')
    expect([text(), await quotesOnEnter()]).toEqual(['三点', false])
  })
})

test('its edge follows the pointer from where it is seen, also in a window that became lower', async () => {
  const edge = composer.view.get('[role=separator]')
  const height = () => Number(edge.attributes('aria-valuenow'))
  const resize = (innerHeight: number) => vi.stubGlobal('innerHeight', innerHeight)
  resize(1292)
  for (let step = 0; step < 60; step++) await edge.trigger('keydown', { key: 'ArrowUp' })
  expect(height()).toBe(1000)
  resize(692)
  await edge.trigger('keydown', { key: 'ArrowDown' })
  expect(height()).toBe(480)
})

describe('links', () => {
  const verdicts = { 'https://a.cn': 'unknown', 'https://b.cn': 'black', 'https://c.cn': 'white' }
  const phone = vi.fn()
  beforeEach(() => {
    phone.mockReset()
    composer.checkURLSafe.mockImplementation(async url => verdicts[url as keyof typeof verdicts])
    pageActions.openSafeGuardDialog.ownedBy(async () => config => {
      phone(config)
      return { close() {} }
    })
  })

  test('one that is dangerous keeps all of them back, wherever it stands', async () => {
    await composer.type('https://a.cn https://b.cn')
    await composer.press(enter)
    await flushPromises()
    expect([await contents(), phone.mock.calls, text()]).toEqual([[], [], 'https://a.cn https://b.cn'])
    expect(document.body.textContent).toContain('该内容禁止发送')
  })

  test('doubtful ones leave when the user has said so on the phone', async () => {
    await composer.type('https://a.cn https://c.cn')
    await composer.press(enter)
    await flushPromises()
    expect([await contents(), phone.mock.calls.length]).toEqual([[], 1])
    const [config] = phone.mock.calls[0]!
    void config.callback()
    config.closed()
    await flushPromises()
    expect([await contents(), text()]).toEqual([['https://a.cn https://c.cn'], ''])
  })

  describe('while one is checked', () => {
    let answer = (_verdict: string) => {}
    const kept = async () =>
      ((await keptRecords.everything()) as ComposerDraft[]).map(({ content }) => content)
    beforeEach(async () => {
      composer.checkURLSafe.mockReturnValue(new Promise(done => (answer = done)))
      await composer.type('https://c.cn')
      await composer.press(enter)
      await composer.type('还有')
      await composer.press(enter)
    })

    test('the user writes on, and the text leaves to where it was sent', async () => {
      expect([await contents(), text()]).toEqual([[], '还有'])
      await composer.open('1003')
      await composer.type('在吗')
      expect(await kept()).toContain('https://c.cn\n还有')
      answer('white')
      await flushPromises()
      expect([await composer.sent(), text()]).toMatchObject([
        [{ to: '1002', content: 'https://c.cn' }],
        '在吗',
      ])
      expect(await kept()).toContain('还有')
    })

    test('nothing is lost when it may not leave', async () => {
      answer('black')
      await flushPromises()
      const lines = composer.root.findAll('p').map(line => line.text())
      expect([await contents(), lines]).toEqual([[], ['https://c.cn', '还有']])
    })
  })

  test('a service that does not answer keeps nothing back', async () => {
    composer.checkURLSafe.mockResolvedValue(new ServiceError({ code: 'ERR_NETWORK', message: '网络异常' }))
    await composer.type('https://b.cn')
    await composer.press(enter)
    await flushPromises()
    expect(await contents()).toEqual(['https://b.cn'])
  })
})

test('a text that is too long stays until the user lets it go as a file, and comes back when it cannot', async () => {
  const long = 'x'.repeat(5001)
  const answer = async (name: string) => {
    await composer.press(enter)
    await flushPromises()
    const buttons = [...document.querySelectorAll<HTMLElement>('[role=alertdialog] button')]
    buttons.find(button => button.textContent.trim() === name)!.click()
    await flushPromises()
  }
  await composer.type(long)
  for (const name of ['取消', '确定']) {
    // without a shell no file can be written
    await answer(name)
    await vi.waitFor(() => expect(text()).toBe(long))
  }
  expect(await contents()).toEqual([])
})

describe('other ways to send', () => {
  test('a text of others is repeated without what the user is writing, and what that answers', async () => {
    const cancelled = vi.fn()
    const stop = $eventbus.hear({ cancelReplyMessageContent: cancelled })
    await composer.type('我在写')
    $eventbus.$emit('sendMessageByAdd', '+1')
    expect([await contents(), text(), cancelled.mock.calls]).toEqual([['+1'], '我在写', []])
    await composer.press(enter)
    expect([await contents(), cancelled.mock.calls]).toEqual([['我在写'], [['1002']]])
    stop()
  })

  test('a sticker takes the place of the word that it was offered for, not of a longer text', async () => {
    await composer.type('你好')
    $eventbus.$emit('chooseSearchEmoji')
    expect(text()).toBe('')
    await composer.type('你好')
    await composer.type('，这是一段更长的文字')
    $eventbus.$emit('chooseSearchEmoji')
    expect(text()).toBe('你好，这是一段更长的文字')
  })
})

describe('robots', () => {
  const replyRobotList = [
    {
      robotUserId: '9-robot-1',
      robotId: 'r1',
      aiRobotId: 'ai1',
      robotName: '小助',
      callbackUrl: 'https://a.cn',
    },
  ]
  beforeEach(async () => {
    const { cache, group } = composer
    cache.getRosterManager().updateCache({ id: '9-robot-1', name: '小助' })
    cache
      .getRosterManager()
      .updateCache({ id: '1004', isAiAssistant: true, digitalId: 'd4', callbackUrl: 'c4' })
    group.groupType = 'cooperation'
    group.gid = '77'
    await composer.open('g1')
    await composer.view.setProps({ replyRobotList })
  })
  const mention = (id: string, name: string) => $eventbus.$emit('atSomeBody', { id, name })

  test('the one that is mentioned first answers; assistants are told like people, robots are not', async () => {
    mention('9-robot-1', '小助')
    mention('1004', 'Li Na')
    await composer.press(enter)
    const business = {
      atRobotId: '9-robot-1',
      callback: 'https://a.cn',
      digitalCode: 'ai1',
      originRobotId: 'r1',
      userName: '张三',
      chatSource: 2002,
      groupId: '77',
    }
    mention('1004', 'Li Na')
    mention('9-robot-1', '小助')
    await composer.press(enter)
    expect(await composer.sent()).toMatchObject([
      { atuser: ['1004'], robotBusiness: business },
      { atuser: ['1004'], robotBusiness: { atRobotId: '1004', callback: 'c4', digitalCode: 'VPA_STAFF#d4' } },
    ])
  })

  test('a button of a robot’s card sends for the user, who writes on', async () => {
    await composer.type('我在写')
    const robotBusiness = { isAt: true, atRobotId: '9-robot-1', operation: 'more' }
    $eventbus.$emit('onSendToRobot', { content: '更多', atuser: ['1003'], robotBusiness })
    expect(await composer.sent()).toMatchObject([
      {
        to: 'g1',
        content: '更多',
        atuser: ['1003'],
        // without the device nobody could show the answer as it comes
        robotBusiness: { ...robotBusiness, digitalCode: 'ai1', deviceType: expect.stringContaining('pc') },
      },
    ])
    expect(text()).toBe('我在写')
  })
})

test('a text that was taken back can be written anew, with its mentions and what it answers', async () => {
  await composer.open('g1')
  const messages = composer.cache.getMessageManager()
  const given = { type: 'groupchat', to: '1001', sessionVersion: 1 } as const
  const data = { content: '哪天？', contentType: 2 }
  const question = messages.updateCache({ ...given, id: 'm0', from: { room: 'g1', roster: '1002' }, data })!
  const message = messages.updateCache({
    ...given,
    id: 'm1',
    from: { room: 'g1', roster: '1001' },
    data: {
      content: '@李四 明天见',
      contentType: 2,
      atuser: ['1002'],
      extend: messages.getReplyExtend({ replyMessage: question }),
    },
  })!
  $eventbus.$emit('reEdit-message', message)
  expect(text()).toBe('')
  messages.updateRevokeMessage('m1')
  // as it comes from the service after an interruption
  messages.updateCache({ id: 'm1', data: { content: '', contentType: 13 } })
  $eventbus.$emit('reEdit-message', message)
  await composer.pass(100)
  await composer.type('吧')
  await composer.press(enter)
  expect(await composer.sent()).toMatchObject([
    { content: '@李四 明天见吧', atuser: ['1002'], extend: expect.stringContaining('"id":"m0"') },
  ])
})

test('cards of the picked people leave as messages of their own', async () => {
  const picked = {
    members: [
      { memberId: '1003', name: '王五', avatar: 'a3' },
      { memberId: '1004', name: 'Li Na' },
    ],
  }
  pageActions.openWebDialog.ownedBy(async () => ({ meta }) => {
    ;(meta!.onConfirm as (result: object) => void)(picked)
    return { close() {} }
  })
  await composer.view.get('[aria-label=发送名片]').trigger('click')
  await flushPromises()
  const cards = (await composer.sent()) as { content: string; extend?: string }[]
  expect(cards.map(({ content }) => content)).toEqual(['王五', 'Li Na'])
  expect(JSON.parse(cards[0]!.extend!)).toMatchObject({
    extend_type: 'cardMessage',
    forbid_forwaed: false,
    from_id: '1003',
    icon: 'a3',
    title: '王五',
  })
})

describe('pictures', () => {
  const one = vi.fn()
  const several = vi.fn()
  beforeEach(() => {
    for (const sent of [one, several]) sent.mockReset()
    pageActions.sendImageMessage.ownedBy(async () => one)
    pageActions.sendImageTextMessage.ownedBy(async () => several)
  })

  const picture = (name: string): ComposerImage => ({
    file: Object.assign(new File(['12345'], `${name}.png`), { width: 8, height: 6 }),
    thumbImg: { base64: `data:image/jpeg;base64,${btoa(name)}`, width: 4, height: 3 },
    imageId: name,
    timestamp: Date.now(),
  })
  const embed = ({ thumbImg, imageId }: ComposerImage) => ({
    insert: { image: { url: thumbImg.base64, imageId } },
  })
  async function paste(operations: object[], files: File[] = []) {
    const data = new DataTransfer()
    data.setData('application/custom-delta', JSON.stringify(operations))
    for (const file of files) data.items.add(file)
    const event = new Event('paste', { bubbles: true, cancelable: true })
    composer.root.element.dispatchEvent(Object.assign(event, { clipboardData: data }))
    await flushPromises()
  }

  test('leave alone, or together with texts and other pictures', async () => {
    const [cat, dog] = [picture('cat'), picture('dog')]
    for (const image of [cat, dog]) imageMap.set(image)
    await paste([embed(cat)])
    await composer.press(enter)
    await flushPromises()
    expect(one.mock.calls).toMatchObject([[{ image: cat, target: { to: '1002', type: 'chat' } }]])

    await paste([embed(cat), { insert: '\n看 \n' }, embed(dog)])
    await composer.press(enter)
    await flushPromises()
    const [[draft] = []] = several.mock.calls
    expect(draft).toMatchObject({ to: '1002', content: '[图片]看[图片]' })
    expect(draft.views).toMatchObject([
      {
        type: 'imageView',
        data: { path: cat.thumbImg.base64, name: 'cat.png', size: 5, width: 8, original: 1 },
      },
      { type: 'textView', data: { text: '看' } },
      { type: 'imageView', id: draft.msgId },
    ])
    expect(await composer.sent()).toEqual([])
  })

  test('an answer with a picture travels as a message of both', async () => {
    const cat = picture('cat')
    composer.cache.getMessageManager().updateCache({
      id: 'm1',
      type: 'chat',
      from: '1002',
      to: '1001',
      sessionVersion: 1,
      data: { content: '图呢？', contentType: 2 },
    })
    $eventbus.$emit('replyMessage', { id: 'm1' })
    await paste([embed(cat)])
    await composer.press(enter)
    await flushPromises()
    expect([one.mock.calls, several.mock.calls]).toMatchObject([[], [[{ replyId: 'm1', content: '[图片]' }]]])
  })

  test('of what any page may have put on the clipboard, only texts and nine pictures come in', async () => {
    const foreign = [
      { insert: { image: { url: 'https://a.cn/spy.png', imageId: 'x' } } },
      { insert: { video: 'https://a.cn' } },
      { insert: 7 },
      { insert: '好', attributes: { link: 'javascript:alert(1)' } },
    ]
    await paste([...foreign, ...Array.from({ length: 12 }, (_, index) => embed(picture(`p${index}`)))])
    expect([text(), composer.root.findAll('img').length]).toEqual(['好', 9])
    expect(composer.root.html()).not.toContain('a.cn')
  })
})
