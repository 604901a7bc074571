import { existsSync, mkdirSync, readFileSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { afterAll, beforeAll, describe, expect, it } from 'vitest'
import { openKitPage } from './kitPage'

let kit: Awaited<ReturnType<typeof openKitPage>>
beforeAll(async () => {
  kit = await openKitPage({ scale: 0.5 })
})
afterAll(() => kit?.close())

const dataAddress = (picture: Uint8Array) =>
  `data:image/png;base64,${Buffer.from(picture).toString('base64')}`

/** The share of pixels that differ clearly; 1 for pictures of different sizes. */
const difference = (...pictures: [Uint8Array, Uint8Array]) =>
  kit.page.evaluate(async addresses => {
    const [before, now] = await Promise.all(
      addresses.map(async address => {
        const image = new Image()
        image.src = address
        await image.decode()
        const { width, height } = image
        const canvas = new OffscreenCanvas(width, height).getContext('2d')!
        canvas.drawImage(image, 0, 0)
        return canvas.getImageData(0, 0, width, height)
      }),
    )
    if (before!.width !== now!.width || before!.height !== now!.height) return 1
    let different = 0
    for (let at = 0; at < now!.data.length; at += 4) {
      const channel = [0, 1, 2].some(part => Math.abs(now!.data[at + part]! - before!.data[at + part]!) > 40)
      if (channel) different++
    }
    return different / (now!.data.length / 4)
  }, pictures.map(dataAddress))

/** What moves would differ in every picture, and each new icon shifts those after it. */
const stillness = `*, ::before, ::after { animation: none !important; transition: none !important }
  .thought, [title="thinking"] { visibility: hidden }
  .icons { display: none !important }`

describe('the sample page', () => {
  it.each(['default', 'defaultDark', 'dts'])('looks as before in the theme %s', async theme => {
    await kit.show({ theme })
    await kit.page.waitForNetworkIdle()
    await kit.page.addStyleTag({ content: stillness })
    // the picture is as high as the page was when it was last drawn
    await kit.page.evaluate(
      () => new Promise(done => requestAnimationFrame(() => requestAnimationFrame(done))),
    )
    const now = await kit.page.screenshot({ fullPage: true })
    const file = join(import.meta.dirname, 'pictures', `kit-${theme}.png`)
    if (process.env.UPDATE_PICTURES || !existsSync(file)) {
      mkdirSync(join(file, '..'), { recursive: true })
      writeFileSync(file, now)
    }
    const changed = await difference(readFileSync(file), now)
    // left for whoever has to see what changed; UPDATE_PICTURES=1 makes it the new measure
    if (changed > 0.002) writeFileSync(join(import.meta.dirname, `../.cache/kit-${theme}.png`), now)
    expect(changed).toBeLessThan(0.002)
  })
})

it('leaves the dialog open when Escape closes a drop-down in it', async () => {
  await kit.show({ section: 'Dialogs' })
  const isOpen = (selector: string) =>
    kit.page.$eval(selector, element => element.checkVisibility()).catch(() => false)
  await kit.page.locator('[data-show=dialog]').click()
  await kit.page.locator('[role=dialog] .el-select').click()
  await kit.page.waitForSelector('.el-select-dropdown', { visible: true })
  await kit.page.keyboard.press('Escape')
  await kit.page.waitForSelector('.el-select-dropdown', { hidden: true })
  expect(await isOpen('[role=dialog]')).toBe(true)
  await kit.page.keyboard.press('Escape')
  await kit.page.waitForSelector('[role=dialog] .el-select', { hidden: true })
})

it('keeps an error box open that an Enter in a field has raised, until the next Enter', async () => {
  await kit.show({ section: 'Dialogs' })
  await kit.page.evaluate(() => {
    const field = document.body.appendChild(document.createElement('input'))
    field.addEventListener('keydown', () =>
      document.querySelector<HTMLElement>('[data-show=failure]')!.click(),
    )
    field.focus()
  })
  await kit.page.keyboard.press('Enter')
  await kit.page.waitForSelector('[role=alertdialog] button:focus')
  await new Promise(done => setTimeout(done, 500))
  expect(await kit.page.$$('[role=alertdialog]')).toHaveLength(1)
  await kit.page.keyboard.press('Enter')
  await kit.page.waitForSelector('[role=alertdialog]', { hidden: true })
})

it('keeps a message open while its text is selected out of it', async () => {
  const { page } = kit
  await kit.show({ section: 'Dialogs' })
  await page.locator('[data-show=failure]').click()
  const text = await page.waitForSelector('[role=alertdialog] .body')
  await page.waitForFunction(box => !box!.getAnimations({ subtree: true }).length, {}, text)
  const { x, y, width } = (await text!.boundingBox())!
  await page.mouse.move(x + width - 20, y + 8)
  await page.mouse.down()
  await page.mouse.move(5, y + 8, { steps: 3 })
  await page.mouse.up()
  expect(await page.evaluate(() => getSelection()!.toString())).not.toBe('')
  expect(await page.$$('[role=alertdialog]')).toHaveLength(1)
  await page.mouse.click(5, y)
  await page.waitForSelector('[role=alertdialog]', { hidden: true })
})

it('opens menus at the pointer, whole dialogs and drop-downs in an enlarged page', async () => {
  const { page } = kit
  await kit.show({ section: 'Dialogs' })
  await page.setViewport({ width: 1050, height: 520 })
  await page.addStyleTag({ content: ':root { zoom: 1.25; --page-zoom: 1.25 }' })
  const placeOf = async (selector: string) => (await (await page.waitForSelector(selector))!.boundingBox())!

  const button = await placeOf('[data-show=menu]')
  await page.mouse.click(button.x + 50, button.y + 15)
  const menu = await placeOf('[role=menu]')
  expect([Math.abs(menu.x - button.x - 50), Math.abs(menu.y - button.y - 15)].every(gap => gap < 20)).toBe(
    true,
  )
  // Tab stays in the menu
  for (let press = 0; press < 9; press++) await page.keyboard.press('Tab')
  expect(await page.evaluate(() => document.activeElement?.closest('[role=menu]')?.id)).toBeTruthy()
  await page.keyboard.press('Escape')

  await page.locator('[data-show=dialog]').click()
  await page.locator('[role=dialog] .el-select').click()
  const select = await placeOf('[role=dialog] .el-select')
  const options = await page.waitForSelector('.el-select-dropdown', { visible: true })
  await page.waitForFunction(box => box!.getAnimations({ subtree: true }).length === 0, {}, options)
  const { x, y } = (await options!.boundingBox())!
  expect([Math.abs(x - select.x) < 10, Math.abs(y - select.y - select.height) < 30]).toEqual([true, true])

  await page.$eval('[role=dialog] .form', form => form.setAttribute('style', 'height: 900px'))
  const dialog = await placeOf('[role=dialog] section')
  expect([dialog.y >= 0, dialog.y + dialog.height <= 520]).toEqual([true, true])
})

it('hands a right click beside an open menu to what lies there', async () => {
  const { page } = kit
  await kit.show({ section: 'Dialogs' })
  const heard = () => page.evaluate(() => document.title)
  await page.locator('[data-show=menu]').click()
  await page.$eval('[data-show=clean]', button =>
    button.addEventListener('contextmenu', event => {
      document.title = `asked at ${(event as MouseEvent).clientX}`
    }),
  )
  const { x, y } = (await (await page.$('[data-show=clean]'))!.boundingBox())!
  await page.mouse.click(Math.ceil(x) + 5, y + 5, { button: 'right' })
  expect([await heard(), await page.$('[role=menu]')]).toEqual([`asked at ${Math.ceil(x) + 5}`, null])
})

it('keeps the second half of a double click that closes a menu from what lies below', async () => {
  const { page } = kit
  await kit.show({ section: 'Dialogs' })
  await page.evaluate(() => {
    const below = document.body.appendChild(document.createElement('button'))
    below.style.cssText = 'position: fixed; inset: 0'
    for (const name of ['click', 'dblclick'])
      below.addEventListener(name, () => (document.title += ` ${name}`))
    document.title = 'heard:'
    document.querySelector<HTMLElement>('[data-show=menu]')!.click()
  })
  const { x, y } = await (await page.waitForSelector('[role=menuitem]'))!.clickablePoint()
  await page.mouse.click(x, y, { count: 2 })
  await page.waitForSelector('[role=menu]', { hidden: true })
  expect(await page.title()).toBe('heard:')
  await page.mouse.click(x, y, { count: 2 })
  expect(await page.title()).toBe('heard: click click dblclick')
})

const pause = (time: number) => new Promise(done => setTimeout(done, time))

/** On a busy machine the hand comes later than it was meant to. */
const late = { retry: 4 }

describe('a press that the page overtakes', () => {
  /** Rows that a finger finds without looking, and what was pressed. */
  async function showRows() {
    await kit.show({ section: 'Dialogs' })
    await kit.page.evaluate(() => {
      document.title = ''
      const list = document.body.appendChild(document.createElement('ul'))
      list.style.cssText = 'position: fixed; z-index: 9; top: 0; left: 0; width: 300px; background: #fff'
      for (const name of ['甲', '乙', '丙', '丁']) {
        const row = list.appendChild(document.createElement('li'))
        row.style.height = '60px'
        row.append(name)
        row.onclick = () => (document.title += name)
      }
    })
    await kit.page.mouse.move(50, 90)
    await pause(500)
  }

  const change = (how: 'slides' | 'goes' | 'is covered') =>
    kit.page.evaluate(kind => {
      const list = document.querySelector('body > ul')!
      if (kind === 'slides') list.prepend(list.lastElementChild!)
      else if (kind === 'goes') list.children[1]!.remove()
      else {
        const cover = list.appendChild(document.createElement('button'))
        cover.style.cssText = 'position: absolute; inset: 0'
        cover.onclick = () => (document.title += '键')
      }
    }, how)

  it.each([
    ['slides', 0, '乙'],
    ['slides', 200, '乙'],
    ['slides', 700, '甲'],
    ['goes', 100, ''],
    ['goes', 700, '丙'],
    ['is covered', 100, ''],
    ['is covered', 700, '键'],
  ] as const)('is for what lay there: a row %s, %i ms before it', late, async (how, time, pressed) => {
    await showRows()
    await change(how)
    await pause(time)
    await kit.page.mouse.down()
    await kit.page.mouse.up()
    expect(await kit.page.title()).toBe(pressed)
  })
})

describe('a press on what the page has changed around it', () => {
  /** A page of our own making, in which each press tells its name. */
  async function showBox(markup: string) {
    await kit.show({ section: 'Dialogs' })
    await kit.page.evaluate(html => {
      document.title = ''
      const box = document.body.appendChild(document.createElement('div'))
      box.id = 'box'
      box.style.cssText = 'position: fixed; z-index: 99; top: 0; left: 0; width: 300px; background: #fff'
      box.innerHTML = html
      box.onclick = ({ target }) =>
        void (document.title += (target as Element).closest('[title]')?.getAttribute('title') ?? '')
    }, markup)
  }
  async function press() {
    await kit.page.mouse.down()
    await kit.page.mouse.up()
    return kit.page.title()
  }

  it('reaches a link of a text that is still being written', late, async () => {
    await showBox('')
    await kit.page.evaluate(() => {
      const box = document.querySelector('#box')!
      let text = ''
      const write = () =>
        (box.innerHTML = `<a title="链接" style="line-height: 40px">制度</a>${(text += '字')}`)
      write()
      setInterval(write, 200)
    })
    await kit.page.mouse.move(10, 20)
    await pause(700)
    expect(await press()).toBe('链接')
  })

  it('means the cross of the row that has slid away, which shows under the pointer alone', late, async () => {
    const row = (name: string) =>
      `<li title="${name}" style="height: 60px">${name}<span class="cross" title="${name}×">×</span></li>`
    await showBox(`<style>
      .cross { position: absolute; left: 200px; visibility: hidden }
      li:hover .cross { visibility: visible }
    </style><ul>${['甲', '乙', '丙'].map(row).join('')}</ul>`)
    const place = await kit.page.$eval('#box li:nth-child(2) .cross', cross => {
      const { x, y, width, height } = cross.getBoundingClientRect()
      return [x + width / 2, y + height / 2] as const
    })
    await kit.page.mouse.move(...place)
    await pause(700)
    await kit.page.evaluate(() => {
      const list = document.querySelector('#box ul')!
      list.prepend(list.lastElementChild!)
    })
    expect(await press()).toBe('乙×')
  })

  it.each([
    [100, ''],
    [700, '忽略'],
  ] as const)(
    'is for the page of others below: a card has come %i ms before it',
    late,
    async (time, pressed) => {
      await showBox('<iframe srcdoc="<p>" style="width: 300px; height: 200px"></iframe>')
      await kit.page.mouse.move(40, 40)
      await kit.page.mouse.move(100, 100)
      await pause(700)
      await kit.page.evaluate(() => {
        const card = document.createElement('button')
        card.title = '忽略'
        card.style.cssText = 'position: absolute; inset: 0'
        document.querySelector('#box')!.append(card)
      })
      await pause(time)
      expect(await press()).toBe(pressed)
    },
  )
})

it('takes an Enter for what had the focus before the page moved it', late, async () => {
  const { page } = kit
  await kit.show({ section: 'Dialogs' })
  const session = await page.createCDPSession()
  const enter = { key: 'Enter', code: 'Enter', windowsVirtualKeyCode: 13, text: '\r' }
  /** As quick as a finger that strikes twice, or stays on the key. */
  async function strike(autoRepeat = false) {
    await session.send('Input.dispatchKeyEvent', { type: 'keyDown', ...enter, autoRepeat })
    if (!autoRepeat) await session.send('Input.dispatchKeyEvent', { type: 'keyUp', ...enter })
  }
  const isAsked = () => page.$('[role=alertdialog]').then(Boolean)
  const open = () => page.$eval('[data-show=failure]', button => (button as HTMLElement).click())
  await page.evaluate(() => {
    const field = document.body.appendChild(document.createElement('textarea'))
    field.onkeydown = ({ key }) => void (document.title += key === 'Enter' ? '↩' : '')
    field.focus()
    document.title = ''
  })
  await page.keyboard.type('写到一半')
  await open()
  await page.waitForSelector('[role=alertdialog] button:focus')
  // he goes on writing, longer than he would need to read
  for (const letter of 'going on') await page.keyboard.type(letter, { delay: 80 })
  await strike()
  await strike(true)
  expect(await isAsked()).toBe(true)
  await pause(600)
  await strike()
  await page.waitForSelector('[role=alertdialog]', { hidden: true })

  // back in the text, the same finger ends no line and sends nothing
  await strike()
  expect(await page.title()).toBe('')
  await page.keyboard.type('好')
  await strike()
  expect(await page.title()).toBe('↩')

  await open()
  await page.waitForSelector('[role=alertdialog] button:focus')
  await page.keyboard.press('Tab')
  await strike()
  await page.waitForSelector('[role=alertdialog]', { hidden: true })

  // who leaves by Escape, or pastes, is in the text
  const place = () => page.evaluate(() => document.activeElement?.tagName)
  await open()
  await page.waitForSelector('[role=alertdialog] button:focus')
  await page.keyboard.press('Escape')
  await page.waitForSelector('textarea:focus')
  await strike()
  expect([await place(), await page.title()]).toEqual(['TEXTAREA', '↩↩'])
  await page.evaluate(() => {
    const field = document.querySelector<HTMLElement>('textarea')!
    field.onpaste = event => event.preventDefault()
    field.blur()
    setTimeout(() => field.focus(), 200)
  })
  await page.waitForSelector('textarea:focus')
  await page.keyboard.press('v', { commands: ['Paste'] })
  await strike()
  expect(await page.title()).toBe('↩↩↩')
})
