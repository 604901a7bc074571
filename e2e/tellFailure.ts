import { setTimeout } from 'node:timers/promises'
import { afterEach } from 'vitest'
import { browsers } from './client'

/** What the windows of all clients show. */
async function readScreens(): Promise<string> {
  const shown = [...browsers].flatMap(browser => browser.targets()).filter(target => target.url())
  const screens = shown.map(async target => {
    const read = async () => (await target.asPage()).evaluate(() => document.body.innerText)
    const text = await Promise.race([read(), setTimeout(2000)]).catch(() => undefined)
    return text && `${target.url()}\n  ${text.replace(/\s+/g, ' ').slice(0, 1000)}\n`
  })
  return (await Promise.all(screens)).join('')
}

/** Whoever reads that a story has failed cannot look at the screen any more. */
afterEach(async ({ task }) => {
  const error = task.result?.errors?.at(-1)
  if (error) error.message += `\n\non the screen:\n${await readScreens()}`
})
