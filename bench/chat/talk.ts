/*
 * Makes up the talk of a large group for the benches. A picture is uploaded once, and then each
 * call of the returned function draws a kind, a writer and a body from one row of random numbers.
 * The caller adds the id and the group.
 */
import { randomNumbers } from '#common/testing/random'
import type { Service } from '#service'
import { members } from '#service/company/people'
import { drawChart } from '#service/company/picture'
import { textOf } from '../messageDatabase'

export const everybody = members.map(([id]) => id)

/**
 * Member 2001 uploads it, and the attachId in the answer is what messages refer to.
 */
async function uploadPicture({ url, control }: Service) {
  const { data, width, height } = drawChart([3, 8, 5, 9])
  const body = new FormData()
  body.set('name', '图.png')
  body.set('file', new Blob([new Uint8Array(data)], { type: 'image/png' }), '图.png')
  const address = `${url}/sysadmin/rest/resource/drumlet/zeq/upload?token=${control.tokens(2001).imToken}`
  const answer = await fetch(address, { method: 'POST', body })
  const { attachId } = (await answer.json()) as { attachId: string }
  return { path: attachId, attachId, name: '图.png', size: data.length, type: 'png', width, height }
}

/** What a large group writes, the same in every run: most of it texts of all lengths, a fifth of it the user's own. */
export async function talkIn(service: Service) {
  const random = randomNumbers()
  const picture = await uploadPicture(service)
  const text = () => textOf(random)
  // The quoted message is JSON within JSON: its content is a string, and the whole is put into a
  // string again as extend.
  const quote = () => ({
    id: 'asked',
    from: '2001',
    contentType: 2,
    content: JSON.stringify({ content: text() }),
  })
  /** How many of 100, the type of the content, the body. */
  const kinds: [number, number, () => object][] = [
    [64, 2, () => ({ content: text() })],
    [8, 2, () => ({ content: [text(), text(), text()].join('\n') })],
    [8, 2, () => ({ content: `${text()}[微笑]` })],
    [4, 2, () => ({ content: `${text()} https://intranet.xinghe.example/${random(1000)}` })],
    [4, 2, () => ({ content: `@李四 ${text()}`, atuser: ['2001'] })],
    [6, 2, () => ({ content: text(), extend: JSON.stringify({ reply_message: quote() }) })],
    [4, 8, () => ({ content: picture })],
    [2, 4, () => ({ content: { ...picture, name: `周报${random(100)}.pdf`, type: 'pdf' } })],
  ]
  // The shares add up to 100, so each kind stands here as often as its share and one even draw is
  // enough: 64 of the 100 places are plain texts.
  const lots = kinds.flatMap(kind => Array.from({ length: kind[0] }, () => kind))

  return () => {
    const [, contentType, body] = lots[random(lots.length)]!
    // A draw of 0 out of 5 gives the user, 1001; the other four pick from the members after the
    // first.
    const from = random(5) ? everybody[1 + random(everybody.length - 1)]! : 1001
    // The body is made anew for each message, so texts differ while the picture stays the same.
    const content = JSON.stringify({ ...body(), supply: { version: 2 } })
    return { type: 'groupchat', from, contentType, content } as const
  }
}
