import { enableAutoUnmount, flushPromises, mount } from '@vue/test-utils'
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest'
import { $eventbus } from '#common/eventbus'
import { pageActions } from '#common/pageActions'
import { ServiceError, serviceApi } from '#http'
import { waitingCodes } from '#http/failure'
import { useUserStore } from '#web/base'
import { acceptedReply, startLoginStage } from '../testing/loginStage'
import type { DoubleLoginInfo } from './doubleLogin'
import { openMultiVerifyDialog } from './openMultiVerifyDialog'
import SafeVerify from './SafeVerify.vue'

enableAutoUnmount(afterEach)

const openLink = vi.fn()
pageActions.openLink.ownedBy(async () => openLink)

const refusal = (code: number, message = 'MFA 码错误') =>
  new ServiceError({ code, message, response: { status: 200 } })
const { login } = serviceApi
const getState = vi.spyOn(login, 'getCurrentDoubleLogin')
const verify = vi.spyOn(login, 'doubleFactorVerify')

const face = (changes: Partial<DoubleLoginInfo['dianjuFace']> = {}): DoubleLoginInfo => ({
  initFlag: true,
  extendErrorMsg: { faceUserAuthUrl: 'https://face.example' },
  dianjuFace: { verifyId: 'V1', verifyImg: 'data:image/gif;base64,', ...changes },
})
let states: Record<string, DoubleLoginInfo | ServiceError>

beforeEach(() => {
  vi.useFakeTimers()
  startLoginStage()
  for (const call of [openLink, getState, verify]) call.mockReset()
  states = {
    TFA_WAY_NORMAL: { initFlag: true, vltUserInfoDto: { userMobileCountrycode: '86', userMobile: '138' } },
    TFA_WAY_MFA: { initFlag: true, mfaInitDTO: { bindFlag: true } },
    TFA_WAY_FACE: face(),
  }
  getState.mockImplementation(async ({ currentDoubleLoginType }) => states[currentDoubleLoginType])
  verify.mockResolvedValue(refusal(waitingCodes.face))
})
afterEach(() => vi.useRealTimers())

const wait = (seconds: number) => vi.advanceTimersByTimeAsync(seconds * 1000)
const listOf = (...ways: string[]) => ways.map(loginDoubleType => ({ loginDoubleType }))

async function open(...ways: string[]) {
  const view = mount(SafeVerify, {
    props: { doubleLoginList: listOf(...ways), doubleToken: 'D', transmitData: { isAutoLogin: true } },
    attachTo: document.body,
  })
  await flushPromises()
  const button = (text: string) => view.findAll('button').find(each => each.text().includes(text))!
  return {
    view,
    code: () => view.find('input'),
    overlay: () => view.find('.overdue'),
    async click(text: string) {
      await button(text).trigger('click')
      await flushPromises()
    },
  }
}

it('keeps what was typed while another way is shown, and sends whatever is there', async () => {
  const { view, code, click } = await open('TFA_WAY_MFA', 'TFA_WAY_NORMAL', 'TFA_WAY_NEW')
  await code().setValue('123')
  await click('手机短信')
  expect(code().element.value).toBe('138')
  await click('MFA')
  expect(code().element.value).toBe('123')
  expect(getState).toHaveBeenCalledTimes(2)

  await code().setValue('')
  verify.mockResolvedValueOnce(refusal(6))
  await click('登录')
  expect(document.body.textContent).toContain('MFA 码错误')
  expect(verify.mock.calls[0]).toEqual([
    { currentDoubleLoginType: 'TFA_WAY_MFA', doubleToken: 'D', isAutoLogin: true, mfaCode: '' },
    { doubleType: 'LOGIN', qzInfo: undefined },
  ])
  await code().setValue('123456')
  verify.mockResolvedValueOnce(acceptedReply())
  await code().trigger('keydown', { key: 'Enter' })
  await flushPromises()
  expect(view.emitted('loginSuccessCallback')).toEqual([[acceptedReply()]])
})

it('leads to where the user registers his name when a way needs that first', async () => {
  states.TFA_WAY_NORMAL = {
    initFlag: false,
    extendErrorMsg: {
      button: [{ url: 'https://no.example' }, { isMain: true, url: 'https://name.example' }],
    },
  }
  const { click } = await open('TFA_WAY_NORMAL')
  await click('去认证')
  expect(openLink).toHaveBeenCalledWith({ url: 'https://name.example' })
})

describe('by face', () => {
  it('asks in silence, not while another way is shown, and ends at any other refusal', async () => {
    const { click } = await open('TFA_WAY_FACE', 'TFA_WAY_MFA')
    await wait(2)
    expect(verify).toHaveBeenCalledTimes(3)
    await click('MFA')
    await wait(5)
    expect(verify).toHaveBeenCalledTimes(3)
    await click('人脸识别')
    expect(verify).toHaveBeenCalledTimes(4)
    verify.mockResolvedValue(refusal(5, '认证失败'))
    await wait(5)
    expect(verify).toHaveBeenCalledTimes(5)
    expect(document.body.textContent).not.toContain('认证失败')

    for (let press = 0; press < 3; press++) await click('点击获取')
    expect(verify).toHaveBeenCalledTimes(6)
    expect(document.body.textContent).toContain('认证失败')
  })

  it('takes an accepted face also when it comes while another way is shown', async () => {
    let accept = (_reply: ReturnType<typeof acceptedReply>) => {}
    verify.mockReturnValueOnce(new Promise(done => (accept = done)))
    const { view, click } = await open('TFA_WAY_FACE', 'TFA_WAY_MFA')
    await click('MFA')
    accept(acceptedReply())
    await flushPromises()
    expect(view.emitted('loginSuccessCallback')).toHaveLength(1)
  })

  it.each([
    ['in half a minute', 30, 30],
    ['half a minute ago, by a clock that runs ahead', -30, 30],
    ['in an hour', 3600, 180],
    ['in a month', 2_600_000, 180],
  ])('offers a new code when the old one expires %s', async (_, expires, lasts) => {
    states.TFA_WAY_FACE = face({ expirationTime: Date.now() + expires * 1000 })
    const { overlay } = await open('TFA_WAY_FACE')
    await wait(lasts - 1)
    expect(overlay().exists()).toBe(false)
    await wait(2)
    expect(overlay().exists()).toBe(true)
    const asked = verify.mock.calls.length
    await wait(5)
    expect(verify).toHaveBeenCalledTimes(asked)

    states.TFA_WAY_FACE = face({ verifyId: 'V2', expirationTime: Date.now() + 60_000 })
    await overlay().trigger('click')
    await wait(40)
    expect([overlay().exists(), verify.mock.lastCall![0].verifyId]).toEqual([false, 'V2'])
  })

  it('opens the registration once for each look, and can be asked again when that failed', async () => {
    states.TFA_WAY_FACE = { ...face(), initFlag: false, errorMsg: '未录入人脸', dianjuFace: undefined }
    const { view, overlay } = await open('TFA_WAY_FACE')
    const page = { url: 'https://face.example', use: 'systemBrowser' }
    expect(openLink.mock.calls).toEqual([[page]])
    expect(view.text()).toContain('未录入人脸')
    await overlay().trigger('click')
    await flushPromises()
    expect(openLink.mock.calls).toEqual([[page], [page]])

    states.TFA_WAY_FACE = refusal(9, '网络异常')
    await overlay().trigger('click')
    await flushPromises()
    expect([overlay().exists(), openLink.mock.calls.length]).toEqual([true, 2])
  })
})

describe('for a switch of tenant', () => {
  const success = vi.fn()
  const dialog = () => document.querySelector('[role=dialog]')

  async function openDialog(way: string) {
    success.mockReset()
    useUserStore().update_userinfo({ userInfo: { member_id: '1', country_code: '65', mobile: '999' } })
    openMultiVerifyDialog({
      doubleLoginList: listOf(way),
      doubleToken: 'D',
      qzInfo: { id: 7, tenantId: 'T' },
      success,
    })
    await flushPromises()
  }

  it('stays until a way is passed, and hands the answer over once', async () => {
    states.TFA_WAY_NORMAL = { initFlag: true }
    await openDialog('TFA_WAY_NORMAL')
    const [number] = document.querySelectorAll('input')
    expect([number?.value, number?.disabled, dialog()?.textContent]).toEqual([
      '999',
      true,
      expect.stringContaining('+65'),
    ])
    $eventbus.$emit('dialogOnKeyDown', 27)
    document.querySelector<HTMLElement>('.backdrop')!.click()
    await flushPromises()
    expect(dialog()).not.toBeNull()
    document.querySelector<HTMLElement>('[aria-label=关闭]')!.click()

    verify.mockResolvedValue({ deptId: '3' } as never)
    await openDialog('TFA_WAY_FACE')
    expect(success.mock.calls).toEqual([[{ deptId: '3' }]])
    expect(verify.mock.lastCall![1]).toEqual({ doubleType: 'SWITCH', qzInfo: { id: 7, tenantId: 'T' } })
    expect(dialog()).toBeNull()
  })

  it('switches nothing once it was closed', async () => {
    let accept = (_reply: ReturnType<typeof acceptedReply>) => {}
    verify.mockReturnValue(new Promise(done => (accept = done)))
    await openDialog('TFA_WAY_FACE')
    document.querySelector<HTMLElement>('[aria-label=关闭]')!.click()
    accept(acceptedReply())
    await wait(5)
    expect([success.mock.calls.length, verify.mock.calls.length]).toEqual([0, 1])
  })
})
