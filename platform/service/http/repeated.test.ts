/*
 * Sends forms to a running service over HTTP and compares the ids that come back, since an equal
 * id shows that a form was not carried out twice. The tests share one service, so each uses form
 * keys of its own.
 */
import { afterAll, beforeAll, expect, test } from 'vitest'
import { type Service, startService } from '../index'

let service: Service
beforeAll(async () => {
  service = await startService({ conversations: false })
})
afterAll(() => service.stop())

async function send(path: string, body: object | FormData, form?: string) {
  const isForm = body instanceof FormData
  // With a `FormData` body no content type is set here: `fetch` writes it itself, together with
  // the boundary that the service needs to read the parts.
  const response = await fetch(service.url + path, {
    method: 'POST',
    headers: {
      cookie: `a00=${service.control.tokens(1001).accessToken}`,
      ...(form && { 'X-Form': form }),
      ...(!isForm && { 'Content-Type': 'application/json' }),
    },
    body: isForm ? body : JSON.stringify(body),
  })
  return (await response.json()) as { code: number; data: { id: string } }
}

test('a form that is sent again is one, unless something has changed in it or it was refused', async () => {
  const path = '/sorrel-ec-schedule/zul-wh/schedule/save'
  const appointment = { title: '评审', startTime: 2_000_000_000, endTime: 2_000_003_600 }
  const ids: string[] = []
  for (const [title, form] of [
    ['评审', 'a'],
    ['评审', 'a'],
    ['复审', 'a'],
    ['评审', 'b'],
    ['评审', undefined],
  ] as const)
    ids.push((await send(path, { ...appointment, title }, form)).data.id)
  expect(ids[1]).toBe(ids[0])
  // Five sends give four ids: the first two share one, while another title, another key and no key
  // each make a new one.
  expect(new Set(ids).size).toBe(4)

  const wrong = { ...appointment, endTime: 0 }
  expect([(await send(path, wrong, 'c')).code, (await send(path, wrong, 'c')).code]).toEqual([400, 400])
})

test('files are the same ones, whatever the browser puts between them', async () => {
  // Each call builds a new form, so the boundary differs even where the file is the same.
  const upload = (text: string) => {
    const form = new FormData()
    form.append('file', new File([text], 'a.txt'))
    return send('/ombra-apcom-file/rest/pc/file/upload', form, 'd')
  }
  const [first, second, other] = [await upload('一'), await upload('一'), await upload('二')]
  expect(first.data.id).toBeTruthy()
  expect([second.data.id === first.data.id, other.data.id === first.data.id]).toEqual([true, false])
})
