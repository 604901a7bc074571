import type { ElementHandle, Page } from 'puppeteer-core'
import { type ClientOptions, type RunningClient, startClient } from './client'
import { loginPage } from './loginPage'

const inRow = (text: string) => `.KW_IM-message-item ::-p-text(${text})`

/** What a member reads and does in the conversations. */
export function chatPage(page: Page) {
  const rows = () =>
    page.$$eval('.KW_IM-message-item', found => found.map(row => (row as HTMLElement).innerText.trim()))

  /** The last message with that text. */
  async function row(text: string) {
    await page.waitForSelector(inRow(text))
    const found = await page.evaluateHandle(
      part =>
        [...document.querySelectorAll<HTMLElement>('.KW_IM-message-item')].findLast(item =>
          item.innerText.includes(part),
        ),
      text,
    )
    return found as ElementHandle<HTMLElement>
  }

  return {
    page,
    rows,
    row,
    hears: (text: string) => page.waitForSelector(inRow(text)),

    /** The conversation is open when one can write in it. */
    async open(name: string) {
      await page.locator(`.KW_IM-digest-item .name ::-p-text(${name})`).click()
      await page.waitForSelector(`.chat-pane header ::-p-text(${name})`)
      await page.waitForFunction(() => document.activeElement?.classList.contains('ql-editor'))
    },
    draft: () => page.$eval('.ql-editor', editor => (editor as HTMLElement).innerText.trim()),
    write: (text: string) => page.keyboard.type(text),
    async send(text: string) {
      await page.keyboard.type(text)
      await page.keyboard.press('Enter')
    },

    /** A button of the bar beside a message. */
    async does(action: string, text: string) {
      const message = await row(text)
      await message.hover()
      const button = await message.waitForSelector(`.more-state [aria-label="${action}"]`)
      await button!.click()
    },
    /** A button of a message with a file. */
    async usesFile(action: string, name: string) {
      const button = await (await row(name)).waitForSelector(`.actions [title="${action}"]`)
      await button!.click()
    },
    press: (text: string) => page.locator(`button ::-p-text(${text})`).click(),

    /** Drops a file of the disk onto the conversation, as a file manager does. */
    async dropFile(path: string) {
      const session = await page.createCDPSession()
      const { x, y } = (await (await page.$('.ql-editor'))!.boundingBox())!
      const data = { items: [], files: [path], dragOperationsMask: 1 }
      for (const type of ['dragEnter', 'dragOver', 'drop'] as const) {
        await session.send('Input.dispatchDragEvent', { type, x: x + 9, y: y + 9, data })
      }
      await session.detach()
    },

    /** Puts a picture of that size on the clipboard, and pastes it. */
    pastePicture: (width: number, height: number) =>
      page.evaluate(
        async (...size) => {
          const canvas = new OffscreenCanvas(...(size as [number, number]))
          canvas.getContext('2d')!.fillRect(0, 0, 9, 9)
          const clipboardData = new DataTransfer()
          clipboardData.items.add(new File([await canvas.convertToBlob()], '图.png', { type: 'image/png' }))
          const paste = new ClipboardEvent('paste', { clipboardData, bubbles: true, cancelable: true })
          document.querySelector('.ql-editor')!.dispatchEvent(paste)
        },
        width,
        height,
      ),
  }
}

/** A client of its own with the member signed in. */
export async function startMember(service: string, member: number, options?: ClientOptions) {
  const client = await startClient({ service, ...options })
  const { stop, stage, profile } = client as RunningClient
  try {
    const page = await client.page('index.html')
    await loginPage(page).enter(member)
    /** `window`: the page of another one, by a piece of its address. */
    return { ...chatPage(page), stop, stage, profile, window: client.page, hasWindow: client.hasPage }
  } catch (error) {
    await stop()
    throw error
  }
}

export type ChatMember = Awaited<ReturnType<typeof startMember>>
