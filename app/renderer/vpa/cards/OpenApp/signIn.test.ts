import { mount } from '@vue/test-utils'
import { expect, it, vi } from 'vitest'
import { enterEnvironment } from '../../environment'
import { useMsgList } from '../../store/messages'
import { fakeMobileClient, leaveMobileClient } from '../../testing/fakeMobileClient'
import { cardSurroundings } from '../../testing/fakeVpa'
import { SignInCode } from './signInCodes'
import SignIn from './SignIn.vue'

async function signIn(language: string, code: number, message = '') {
  enterEnvironment({ language })
  const notify = vi.fn((_action: unknown, tell?: (answer: unknown) => void) => tell?.({ code, message }))
  const { global, vpa } = cardSurroundings({ notify })
  const card = mount(SignIn, { props: { action: 'opensignin' }, global })
  await card.vm.$nextTick()
  return { card, notify, vpa }
}

it('tells how the sign-in went in the language of the reader', async () => {
  const { Sucess, NetWotkError, OutPlovikSign } = SignInCode
  const texts = async (language: string, code: number, message?: string) =>
    (await signIn(language, code, message)).card.text()

  expect(await texts('zh_CN', Sucess, '12-21 08:55')).toMatch(/已为您打卡成功.*08:55 12月21日·星期/s)
  expect(await texts('zh_CN', Sucess, '今天 08:55')).toContain('08:55 今天')
  expect(await texts('zh_TW', Sucess, '12-21 08:55')).toMatch(/網絡考勤.*08:55 12月21日·星期/s)
  expect(await texts('en_US', Sucess, '12-21 08:55')).toMatch(
    /You have clocked in.*08:55 \w+day, December 21/s,
  )
  expect(await texts('en_US', 42)).toContain('Error code: 42')
  expect(await texts('en_US', NetWotkError)).not.toMatch(/\p{Script=Han}/u)

  const { card, notify } = await signIn('en_US', OutPlovikSign)
  expect(card.text()).not.toMatch(/\p{Script=Han}/u)
  await card.get('li button').trigger('click')
  expect(notify).toHaveBeenLastCalledWith({ action: 'opensignin', data: { signType: 'startOutPlovikSign' } })
})

it.each([
  ['a computer', () => {}, 1, '电脑上无法打卡'],
  ['a phone', fakeMobileClient, 10_000, '获取定位失败'],
])('does not go on clocking in where nobody answers: on %s', async (_place, enter, patience, reason) => {
  vi.useFakeTimers()
  enter()
  enterEnvironment({ language: 'zh_CN' })
  const card = mount(SignIn, {
    props: { action: 'opensignin' },
    global: cardSurroundings().global,
  })
  expect(card.text()).toBe('正在打卡...')
  await vi.advanceTimersByTimeAsync(patience)
  expect(card.text()).toContain('打卡失败')
  expect(card.text()).toContain(reason)
  vi.useRealTimers()
  leaveMobileClient()
})

it('signs the user in once, and still knows how it went when he comes back', () => {
  enterEnvironment({ language: 'zh_CN' })
  const message = '12-21 08:55'
  const notify = vi.fn((_action: unknown, tell?: (answer: unknown) => void) => tell?.({ code: 0, message }))
  const { global } = cardSurroundings({ notify })
  const messages = useMsgList()
  messages.addMsg({ id: 'a', data: { modelID: 18 } })
  const show = () => mount(SignIn, { props: { id: 'a', action: 'opensignin' }, global })
  show().unmount()
  messages.restore(messages.kept())
  expect(show().text()).toContain('08:55 12月21日')
  expect(notify).toHaveBeenCalledOnce()
})

it('asks the service in its own words, whatever the button says', async () => {
  const { card, vpa } = await signIn('en_US', SignInCode.NetWotkError)
  const button = card.findAll('button').find(one => one.text() === 'Retry')
  await button!.trigger('click')
  expect(vpa.sendMessage).toHaveBeenCalledWith({ msg: '打卡' })
})
