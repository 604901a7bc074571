import type { ElementHandle, Page } from 'puppeteer-core'
import { until } from '#common/testing/until'
import type { Service } from '#service'
import { mobileOf, samplePassword } from '#service/company/seed'

/** The button that says so. Nothing covers it any more, as boxes do while they fade out. */
function findButton(text: string) {
  return [...document.querySelectorAll('button')].find(button => {
    const { x, y, width, height } = button.getBoundingClientRect()
    const isOnTop = button.contains(document.elementFromPoint(x + width / 2, y + height / 2))
    return isOnTop && (button.textContent.trim() === text || button.ariaLabel === text)
  })
}

/** What a user reads and does on the pages before the main view. */
export function loginPage(page: Page) {
  const field = (placeholder: string) => page.locator(`input[placeholder="${placeholder}"]`)
  const press = async (text: string) => {
    const button = await page.waitForFunction(findButton, {}, text)
    await (button as ElementHandle<HTMLButtonElement>).click()
  }
  async function reload() {
    await page.evaluate(() => {
      document.title = 'old'
      location.reload()
    })
    await page.waitForFunction(
      () => document.title !== 'old' && document.querySelector('#app')?.children.length,
    )
  }

  const login = {
    field,
    press,
    says: (text: string) => page.waitForFunction(part => document.body.innerText.includes(part), {}, text),
    opens: (hash: string) => page.waitForFunction(part => location.hash.includes(part), {}, hash),
    member: () => page.evaluate(async () => (await korvane.context.getUserInfo())?.member_id),

    async signIn(name: string, password = samplePassword) {
      await field('请输入手机号').fill(name)
      await field('请输入密码').fill(password)
      await page.keyboard.press('Enter')
    },

    /** Has a code sent, and reads it as its receiver does. */
    async receiveCode({ control }: Service) {
      const newest = () => control.codes().at(-1)?.code
      const last = newest()
      await press('获取验证码')
      return until('the code', () => newest() !== last && newest())
    },

    /** To the terms, which are asked for before the first sign-in. It goes out again with the Enter key. */
    async agree() {
      await press('同意')
      await page.keyboard.press('Enter')
    },

    /** The whole way to the conversations. Who is remembered goes it once. */
    async enter(member: number, { remembered = false } = {}) {
      if (remembered) await page.locator('::-p-text(15天内自动登录)').click()
      await login.signIn(mobileOf(member))
      await login.agree()
      await login.opens('/main/im')
    },

    reload,
    /** Once the shell has forgotten the user, a page that starts anew asks who is there. */
    async signOut() {
      await page.evaluate(() => korvane.invoke('korvane.setContext', { userInfo: null }))
      await reload()
      await page.waitForSelector('.login')
    },
  }
  return login
}
