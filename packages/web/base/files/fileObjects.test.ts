/*
 * Downloads through a stubbed `fetch`, whose body is a plain array of chunks. One chunk of 60
 * million bytes stays below the limit of 100 million; two exceed it, and the promise rejects
 * instead of giving a truncated file.
 */
import { afterEach, expect, it, vi } from 'vitest'
import { sourceToFile } from './fileObjects'

afterEach(() => vi.unstubAllGlobals())

it('takes a picture whole or not at all', async () => {
  const part = new Uint8Array(60_000_000)
  const answer = (body: Uint8Array[]) => ({ ok: true, body, headers: new Headers() })
  vi.stubGlobal('fetch', async (address: string) => answer(address.endsWith('large') ? [part, part] : [part]))
  expect((await sourceToFile('https://a.example/photo'))!.size).toBe(part.length)
  await expect(sourceToFile('https://a.example/large')).rejects.toThrow('文件过大')
})
