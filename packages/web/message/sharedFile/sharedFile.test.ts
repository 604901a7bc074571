// @vitest-environment happy-dom
import { expect, test, vi } from 'vitest'
import { pageActions } from '#common/pageActions'
import { ServiceError } from '#http'
import type { getFileUserAuth, getShareInfo } from '#http/callbacks/cloudFiles'
import { messageStage } from '../testing/messageStage'

/**
 * Mock factories are lifted above the imports, so the two spies they use have to be hoisted with
 * them; an ordinary constant would not be initialised yet. By default both answer with an empty
 * object, and since `wpsAuth` is then undefined and not `false`, editing is open unless a test
 * says otherwise.
 */
const { rights, findShare } = vi.hoisted(() => ({
  rights: vi.fn<typeof getFileUserAuth>(async () => ({})),
  findShare: vi.fn<typeof getShareInfo>(async () => ({})),
}))
// Spreading the real module keeps its other exports working; just the two calls to the file
// service are replaced.
vi.mock(import('#http/callbacks/cloudFiles'), async original => ({
  ...(await original()),
  getFileUserAuth: rights,
  getShareInfo: findShare,
}))

const file = { fid: 'f1', name: '需求', type: 'DOCX', path: 'https://files.example/f1', fileEdit: true }

function stage() {
  const world = messageStage()
  const previewed = vi.fn()
  pageActions.previewFile.ownedBy(() => Promise.resolve(previewed))
  const edited = vi.fn()
  pageActions.openOnlineEdit.ownedBy(() => Promise.resolve(edited))
  return { ...world, previewed, edited }
}

// Four gestures are counted in turn: a double click on the card, the preview button, a refused
// edit and an allowed one.
test('previews a shared file once for a double click, and offers to edit what may be edited', async () => {
  const { message, draw, previewed, edited } = stage()
  const show = async (content: object) => {
    const row = draw({ message: message('theirs', { contentType: 17, content }) })
    await vi.waitFor(() => expect(row.find('.shared').exists()).toBe(true))
    return row
  }
  const row = await show(file)
  expect(row.text()).toContain('需求.DOCX')
  expect(row.findAll('.actions button').map(button => button.text())).toEqual(['在线预览', '在线编辑'])
  const click = () => row.get('.shared').trigger('click')
  await click()
  await click()
  await row.get('.actions button').trigger('click')
  // Three presses make two previews: the two quick clicks on the card count as one, and the button
  // adds the second.
  await vi.waitFor(() => expect(previewed).toHaveBeenCalledTimes(2))
  expect(previewed.mock.calls[0]![0]).toMatchObject({ fid: 'f1', isChat: true })

  // Holds for one call. The first press meets `wpsAuth: false` without a `preview: false` beside
  // it, so `editSharedFile` shows its notice. The second press gets the default empty answer and
  // reaches the editor.
  rights.mockResolvedValueOnce({ wpsAuth: false } as never)
  await row.findAll('.actions button')[1]!.trigger('click')
  await vi.waitFor(() => expect(document.body.textContent).toContain('您当前无在线编辑许可'))
  expect(edited).not.toHaveBeenCalled()
  await row.findAll('.actions button')[1]!.trigger('click')
  await vi.waitFor(() => expect(edited).toHaveBeenCalledOnce())
  expect((await show({ ...file, fileEdit: false })).findAll('.actions button')).toHaveLength(1)
})

test('says who is asked for the right to edit, and opens the file without the place it had elsewhere', async () => {
  const { message, draw, previewed } = stage()
  const customData = {
    fid: 'f1',
    name: '计划.docx',
    type: 'docx',
    applyName: '王五',
    location: '/home/li/计划.docx',
  }
  // `customData` is JSON inside JSON, so it is turned into a string by itself before the outer
  // object is.
  const extend = JSON.stringify({ extend_type: 'applyFileMessage', customData: JSON.stringify(customData) })
  const show = async (from: 'theirs' | 'theirsInGroup') => {
    const row = draw({ message: message(from, { extend, content: '' }) })
    await vi.waitFor(() => expect(row.find('.request').exists()).toBe(true))
    return row
  }
  expect((await show('theirs')).text()).toContain('我向你发送了一条“在线编辑”权限申请')
  const row = await show('theirsInGroup')
  expect(row.text()).toContain('@王五 我申请该文档在线编辑权限')
  await row.get('.request').trigger('click')
  await vi.waitFor(() => expect(previewed).toHaveBeenCalledOnce())
  // The path in `location` comes from the message and must arrive empty in the preview.
  expect(previewed.mock.calls[0]![0]).toMatchObject({ fid: 'f1', location: '', received: true })
})

test('finds the company that shared a file once the service is back', async () => {
  const { message, draw, previewed } = stage()
  const failures = [{ status: 503 }, undefined].map(
    response => new ServiceError({ code: 'x', message: '忙', response }),
  )
  // Each call takes one entry from `failures`. Two calls fail and the third finds the list empty
  // and succeeds, hence the three calls expected below.
  findShare.mockImplementation(async ({ success, error }) => {
    const failure = failures.shift()
    if (failure) error?.(failure)
    else success?.({ domainUrl: 'https://partner.example', ytenantId: 'p' })
    return {}
  })
  const row = draw({
    message: message('theirs', { contentType: 17, content: { ...file, fileShareCode: 's' } }),
  })
  // Waits up to three seconds instead of the usual one, which leaves time for the repeated
  // requests.
  await vi.waitFor(() => expect(findShare).toHaveBeenCalledTimes(3), 3000)
  await row.get('.actions button').trigger('click')
  await vi.waitFor(() => expect(previewed).toHaveBeenCalledOnce())
  expect(previewed.mock.calls[0]![0]).toMatchObject({ shareDomainUrl: 'https://partner.example' })
})
