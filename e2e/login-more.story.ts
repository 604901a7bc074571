import { afterAll, beforeAll, expect, it } from 'vitest'
import { type Service, startService } from '#service'
import { mobileOf } from '#service/company/seed'
import { startClient } from './client'
import { loginPage } from './loginPage'

const [known, guarded, fromNewDevice] = [1001, 4004, 4007]

let service: Service
let client: Awaited<ReturnType<typeof startClient>>
let user: ReturnType<typeof loginPage>

beforeAll(async () => {
  service = await startService({ conversations: false })
  client = await startClient({ service: service.url })
  user = loginPage(await client.page('index.html'))
})
afterAll(async () => {
  await client?.stop()
  await service?.stop()
})

async function beginSecondFactor() {
  await user.signIn(mobileOf(guarded))
  await user.agree()
  await user.says('本次登录需要进行双因子认证')
  await user.press('确定')
}

it('signs in when the phone confirms the QR code', async () => {
  const page = await client.page('index.html')
  await user.press('扫码登录')
  await user.press('账户登录')
  await page.waitForSelector('input[placeholder="请输入手机号"]:focus')
  await user.press('扫码登录')
  await user.says('扫描二维码登录')
  await page.waitForSelector('img[alt="二维码"]')
  service.control.confirmQr(known)
  await user.opens('/main')
  expect(await user.member()).toBe(String(known))
})

it('lets a new device in with a code, and repeats the way in that it held up', async () => {
  await user.signOut()
  // the way that was taken last is offered first
  await user.says('扫描二维码登录')
  await client.page('index.html').then(page => page.waitForSelector('img[alt="二维码"]'))
  service.control.confirmQr(fromNewDevice)
  await user.says('138****4007')
  const code = await user.receiveCode(service)
  await user.field('请输入验证码').fill('000000x')
  await user.press('确定')
  await user.says('验证码错误或已失效')
  await user.field('请输入验证码').fill(code)
  await user.press('确定')
  await user.opens('/main')
  expect(await user.member()).toBe(String(fromNewDevice))
})

it('asks for a second factor, which each of its ways gives', async () => {
  await user.signOut()
  await user.press('账户登录')
  await beginSecondFactor()
  await user.field('请输入验证码').fill(await user.receiveCode(service))
  await user.press('登录')
  await user.opens('/main')

  await user.signOut()
  await beginSecondFactor()
  await user.press('MFA')
  await user.field('录入六位数MFA码').fill(service.control.secondFactor()!.code)
  await user.press('登录')
  await user.opens('/main')

  await user.signOut()
  await beginSecondFactor()
  await user.press('人脸识别')
  await user.says('手动获取认证结果')
  service.control.passFace()
  await user.opens('/main')
  expect(await user.member()).toBe(String(guarded))
})
