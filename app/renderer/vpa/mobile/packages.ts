import { fieldsOf, textOf } from '#common/json'
import type { MobileApi, MobileClient, Tell } from './client'

interface Files {
  exist(file: { path: string }, tell: Tell): void
  rmdirSync(folder: { path: string }): unknown
}
const filesOf = (api: MobileApi) => api.require('fs') as Files

const answerOf = (ask: (tell: Tell) => void) =>
  new Promise<string>((done, fail) =>
    ask((answer, error) => {
      const { status, path } = fieldsOf(answer)
      if (status && path) done(textOf(path))
      else fail(error instanceof Error ? error : new Error(textOf(error) || 'no package'))
    }),
  )

export const existsOnPhone = (api: MobileApi, path: string) =>
  new Promise<boolean>(done => filesOf(api).exist({ path }, answer => done(fieldsOf(answer).exist === true)))

export const removeOnPhone = (api: MobileApi, path: string) => void filesOf(api).rmdirSync({ path })

/** The client has folders of its own for packages. `id`: none for the pages themselves. */
export async function fetchOnPhone(
  { assistant }: MobileClient,
  address: string,
  id: string,
  version: string,
) {
  const zipPath = await answerOf(tell => assistant.getH5Zip({ urlPath: address }, tell))
  const order = { zipPath, version, modelId: id || 0, type: id ? 1 : 0 } as const
  const folder = await answerOf(tell => assistant.unZip(order, tell))
  return folder.replace(/\/+$/, '')
}
