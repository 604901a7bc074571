/*
 * Checks that what a held page sends and calls waits and comes out in its order, while another
 * page is heard at once.
 */
import { expect, it } from 'vitest'
import { Messages } from '#runtime/messages/messages'
import type { Page } from '#runtime/types'

it('hears a page that is held back afterwards and in its order, and others at once', async () => {
  const messages = new Messages()
  const [early, other] = [{ id: 1 }, { id: 2 }] as [Page, Page]
  const heard: string[] = []
  const hear = (_from: Page, word: string) => void heard.push(word)
  messages.on('say', hear)
  messages.handleSync('say', hear)
  const say = (from: Page, word: string) =>
    messages.take(from, { type: 'send', channel: 'say', args: [word] }, () => {})

  let release = () => {}
  messages.holdBack(early, new Promise<void>(done => (release = done)))
  say(early, 'first')
  const waiting = messages.callSync(early, 'say', ['second'])
  say(other, 'other')
  // Promise callbacks that are already due run before `setImmediate` fires, so a message that
  // slipped past the hold would be in `heard` by now.
  await new Promise(setImmediate)
  expect(heard).toEqual(['other'])

  release()
  await waiting
  say(early, 'third')
  expect(heard).toEqual(['other', 'first', 'second', 'third'])
})
