import { expect, test } from 'vitest'
import { collection } from './collection'
import { isError } from './serviceError'
import { connectService, startRecorder } from './testing/recorder'

test('a favourite whose answer was lost is saved, one that did not arrive is not', async () => {
  const recorder = await startRecorder(({ path }) =>
    path.endsWith('/list') ? { body: { code: 0, data: [{ objId: 'there' }] } } : { status: 503 },
  )
  connectService(recorder.url)
  const record = {
    favMid: '',
    favType: 6,
    content: 'a',
    objType: 170,
    extra: '',
    memberId: '',
    favName: '',
    favAvatar: '',
  }
  const save = async (objId: string) => !isError(await collection.addCollections({ ...record, objId }))
  expect([await save('there'), await save('away')]).toEqual([true, false])
  await recorder.stop()
})
