import { recordsOf } from '#common/json'
import type { MobileApi } from './client'

const isGranted = (answer: unknown) => recordsOf(answer).every(({ granted }) => granted === true)

/** Asks the user where he has not decided yet, unless he has just been asked. */
export function mayUse(api: MobileApi, name: string, mayAsk = true): Promise<void> {
  const asked = { list: [name] }
  if (isGranted(api.hasPermission(asked))) return Promise.resolve()
  if (!mayAsk) return Promise.reject(new Error(`no permission: ${name}`))
  return new Promise((done, fail) =>
    api.requestPermission(asked, (_answer, error) =>
      !error && isGranted(api.hasPermission(asked)) ? done() : fail(new Error(`no permission: ${name}`)),
    ),
  )
}
