import { expect, it, vi } from 'vitest'
import type { Core } from '#runtime/core'
import { PageDialogs } from '#runtime/pages/pageDialogs'

it('says which site speaks, and lets the user end a page that never stops', async () => {
  const shown: string[] = []
  let press = 0
  const ask = async ({ message, buttons }: { message: string; buttons: string[] }) => {
    shown.push(`${message.replaceAll('\n', '|')} [${buttons.join()}]`)
    return press
  }
  const core = { translate: (text: string) => text, desktop: { dialogs: { ask } } } as unknown as Core
  const say = async (dialogs: PageDialogs, type: 'alert' | 'confirm', url: string) =>
    (await dialogs.ask({ type, message: '密码？', url }, undefined)).accept

  const own = new PageDialogs(core, true)
  await say(own, 'alert', 'isolated-app://client/')
  await say(own, 'alert', 'isolated-app://client/')
  const web = new PageDialogs(core, false)
  await say(web, 'alert', 'http://one.localhost:9/app/index.html')
  expect(shown.splice(0)).toEqual(Array(3).fill('密码？ [确定]'))

  const evil = 'https://evil.example:8443/a'
  const foreign = new PageDialogs(core, false)
  expect(await say(foreign, 'alert', evil)).toBe(true)
  press = 2
  expect(await say(foreign, 'confirm', evil)).toBe(false)
  press = 0
  expect(await say(foreign, 'confirm', evil)).toBe(false)
  expect(await say(foreign, 'confirm', 'https://other.example/')).toBe(true)
  foreign.unblock()
  expect(await say(foreign, 'confirm', evil)).toBe(true)
  expect(shown).toEqual([
    'evil.example:8443 显示：||密码？ [确定]',
    'evil.example:8443 显示：||密码？ [确定,取消,屏蔽此网页的消息]',
    'other.example 显示：||密码？ [确定,取消,屏蔽此网页的消息]',
    'evil.example:8443 显示：||密码？ [确定,取消,屏蔽此网页的消息]',
  ])
})

it('gives a page the text that the user has entered, and nothing when he cancels', async () => {
  let answer = { pressed: 0, text: '李四' }
  const askText = vi.fn(async (_options: object) => answer)
  const core = { translate: (text: string) => text, desktop: { dialogs: { askText } } } as unknown as Core
  const question = {
    type: 'prompt',
    message: '谁？',
    url: 'https://firm.example/',
    defaultPrompt: '张三',
  } as const
  const dialogs = new PageDialogs(core, false)
  expect(await dialogs.ask(question, undefined)).toEqual({ accept: true, promptText: '李四' })
  expect(askText).toHaveBeenCalledWith(
    expect.objectContaining({ text: '张三', message: 'firm.example 显示：\n\n谁？' }),
  )
  answer = { pressed: -1, text: '李四' }
  expect((await dialogs.ask(question, undefined)).accept).toBe(false)
})

it('asks once for the name and password that frames of a page want, and not again when he cancels', async () => {
  const answers = ['zhang', 'geheim', '']
  const askText = vi.fn(async (_options: object) => ({
    pressed: answers.length > 0 ? 0 : -1,
    text: answers.shift()!,
  }))
  const core = { translate: (text: string) => text, desktop: { dialogs: { askText } } } as unknown as Core
  const dialogs = new PageDialogs(core, false)
  const logIn = () => dialogs.logIn('https://wiki.example:8443', undefined)
  const login = { username: 'zhang', password: 'geheim' }
  expect(await Promise.all([logIn(), logIn()])).toEqual([login, login])
  expect([await logIn(), await logIn()]).toEqual([undefined, undefined])
  dialogs.unblock()
  expect(await logIn()).toBeUndefined()
  expect(askText.mock.calls).toMatchObject([
    [{ message: '登录 wiki.example:8443 的用户名：', isSecret: false }],
    [{ message: '登录 wiki.example:8443 的密码：', isSecret: true }],
    [{ isSecret: false }],
    [{ isSecret: false }],
  ])
})
