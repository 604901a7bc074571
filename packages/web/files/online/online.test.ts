import { afterAll, beforeAll, beforeEach, expect, test, vi } from 'vitest'
import type { Router } from 'vue-router'
import { deploymentSettings } from '#common/deployment'
import { fromJson, fieldsOf } from '#common/json'
import type { OpenLinkOptions } from '#common/actions/webApps'
import type { WebDialogOptions } from '#common/hostedPages'
import { pageActions } from '#common/pageActions'
import { connectService, startRecorder } from '#http/testing/recorder'
import { createTestCache } from '#im/cache/testing/testCache'
import { openOnlineEdit } from './openOnlineEdit'
import { previewFile } from './previewFile'
import { saveToLibrary } from './saveToLibrary'

let recorder: Awaited<ReturnType<typeof startRecorder>>
let opened: OpenLinkOptions[]
let fileAcl: Record<string, boolean>
let world: ReturnType<typeof createTestCache>
const replace = vi.fn()
const router = { replace } as unknown as Router

beforeAll(async () => {
  recorder = await startRecorder()
  recorder.answer = ({ path }) => {
    const rights = { fileAcl, fileInfo: { creator: '2001', creator_name: '李<四>' } }
    return { body: { code: 0, data: path.includes('/rest/v1/') ? rights : {} } }
  }
})
afterAll(() => recorder.stop())

beforeEach(() => {
  document.body.replaceChildren()
  const user = { member_id: '1001', tenant_id: 'home', qz_id: '11', token: 't' }
  connectService(recorder.url, user, { tenantInfo: { '11': 'home' } })
  recorder.requests.length = 0
  opened = []
  pageActions.openLink.ownedBy(async () => options => void opened.push(options))
  world = createTestCache()
  replace.mockReset()
})

const file = { fid: 'f', name: 'a.docx', type: 'docx', entityType: 1, qzId: '11', imFileType: 2 }
const page = () => document.body.textContent
const confirm = () => document.querySelector<HTMLElement>('.theme-btn')!.click()

test('whoever may change a file gets the editor; a refusal is shown', async () => {
  fileAcl = { preview: true, edit: true }
  await openOnlineEdit(file, router)
  await previewFile(file)
  expect(opened).toMatchObject([
    { url: expect.stringMatching(/fileEdit\/p\/f&IM=2$/), title: 'a.docx' },
    { url: expect.stringMatching(/fileDetail\?fid=f&.*&IM=2$/) },
  ])
  fileAcl = { preview: false }
  await openOnlineEdit(file, router)
  expect([opened.length, page()]).toEqual([2, expect.stringContaining('您无权限访问此文件')])
})

test.each([
  [{ entity: { id: 'g', groupType: 'project' } }, ['g', 'groupchat'], []],
  [{ isChat: true, entity: null }, ['2001', 'chat'], []],
  [
    { collectionMessage: { groupId: 'g2', chatType: 'groupchat' } },
    ['g2', 'groupchat'],
    ['/main/im/g2/groupchat/0'],
  ],
])('the owner is asked in the conversation of the file: %j', async (place, target, shown) => {
  fileAcl = { preview: true, edit: false }
  const send = vi.spyOn(world.cache.getMessageManager(), 'sendTextMessage').mockImplementation(() => {})
  await openOnlineEdit({ ...file, ...place }, router)
  expect(page()).toContain('李<四>')
  confirm()
  const [{ id, type, atuser, extend }] = send.mock.lastCall!
  expect([[id, type], atuser, replace.mock.calls.flat()]).toEqual([target, ['2001'], shown])
  const { customData } = fieldsOf(fromJson(String(extend)))
  expect(fromJson(String(customData))).toMatchObject({ fid: 'f', applyName: '李<四>', fileOwnerId: '2001' })
  expect(String(customData)).not.toContain('"entity"')
})

test('a file of a chat goes to the folder that was chosen, and nowhere when none was', async () => {
  let answer = (_options: WebDialogOptions) => {}
  pageActions.openWebDialog.ownedBy(async () => options => {
    answer(options)
    return { close() {} }
  })
  answer = ({ onClose }) => onClose?.()
  await saveToLibrary({ file })
  expect(recorder.requests).toEqual([])
  answer = ({ callback }) => callback?.({ type: 'confirm', data: { targetBid: '7', targetDataFrom: 2 } })
  await saveToLibrary({ message: { data: { content: file } } })
  expect(recorder.requests[0]?.body).toMatchObject({
    targetBid: '7',
    fidList: ['f'],
    fromYtenantId: 'ec_social',
  })
})

test('the choice of a folder that comes late comes to nobody who has given up waiting', async () => {
  const open = vi.fn(async () => ({ close() {} }))
  pageActions.openWebDialog.ownedBy(async () => open)
  const { ssoDomains } = deploymentSettings
  deploymentSettings.ssoDomains = ['127.0.0.1']
  const { answer } = recorder
  recorder.answer = () => ({ body: { code: 0, data: { vltTmpToken: 't' } }, delay: 800 })
  const saving = saveToLibrary({ file })
  await vi.waitFor(() => document.querySelector<HTMLElement>('#customWaitLoading')!.click())
  await saving
  expect([recorder.requests.length, open.mock.calls]).toEqual([1, []])
  Object.assign(deploymentSettings, { ssoDomains })
  recorder.answer = answer
})
