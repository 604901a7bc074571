import { expect, it } from 'vitest'
import { startReturning } from './company'
import { loginPage } from './loginPage'

const { start, first } = await startReturning(1001)
let zhang = first

const click = (selector: string) => zhang.page.locator(selector).click()
async function openSettings(name: string) {
  await click('.nav-user-avatar')
  await click(`.row ::-p-text(${name})`)
}
async function choose(field: string, option: string) {
  await click(`.el-select:has([aria-label="${field}"])`)
  await click(`.el-select-dropdown__item ::-p-text(${option})`)
}

it('makes the client the user’s own at once, and it stays so', async () => {
  await openSettings('设置')
  await click('.category ::-p-text(存储设置)')
  await zhang.page.waitForSelector('.category[aria-current] ::-p-text(存储设置)')
  await zhang.stage.answer(['/srv/资料 <1>'])
  await click('.folder')
  await zhang.page.waitForSelector('.folder ::-p-text(/srv/资料 <1>)')
  await choose('发送消息快捷键', 'Ctrl + Enter')
  await choose('窗口缩放', '150%')
  await zhang.page.waitForFunction(
    () => document.querySelector('.setting-menu')!.getBoundingClientRect().bottom <= innerHeight,
  )
  await choose('窗口缩放', '100%')
  await choose('语言', 'English')
  await zhang.page.waitForSelector('.main-menu ::-p-text(Messages)')
  await zhang.page.keyboard.press('Escape')
  await zhang.page.waitForFunction(() => localStorage.SYSTEM_SETTINGS?.includes('en_US'))
  await zhang.stop()

  zhang = await start()
  await zhang.page.waitForSelector('.main-menu ::-p-text(Messages)')
  await openSettings('Settings')
  await zhang.page.waitForSelector('.folder ::-p-text(/srv/资料 <1>)')
  await zhang.page.waitForSelector('.send ::-p-text(Ctrl + Enter)')
})

it('begins in the language of last time, without another one before it', async () => {
  await zhang.page.evaluateOnNewDocument(() => {
    const seen = new Set<string>()
    const note = () =>
      document.querySelectorAll('.main-menu .name').forEach(name => seen.add(name.textContent))
    new MutationObserver(note).observe(document, { childList: true, subtree: true, characterData: true })
    Object.assign(globalThis, { seen })
  })
  await loginPage(zhang.page).reload()
  await zhang.page.waitForSelector('.main-menu ::-p-text(Messages)')
  const seen = await zhang.page.evaluate(() => [...(globalThis as unknown as { seen: Set<string> }).seen])
  expect(seen).toContain('Messages')
  expect(await zhang.page.evaluate(() => document.documentElement.lang)).toBe('en-US')
  expect(seen.join()).not.toMatch(/\p{Script=Han}/u)
})
