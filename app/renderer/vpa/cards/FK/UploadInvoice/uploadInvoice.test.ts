import { flushPromises, mount } from '@vue/test-utils'
import { expect, it, vi } from 'vitest'
import { resetInitParam } from '../../../container/initParam'
import { enterEnvironment } from '../../../environment'
import { useMsgList } from '../../../store/messages'
import { cardSurroundings } from '../../../testing/fakeVpa'
import { getData } from '../../../util/values'
import UploadInvoice from './UploadInvoice.vue'

const { ask } = vi.hoisted(() => ({ ask: vi.fn() }))
vi.mock('../../../http', () => ({ ask }))

it('has the picture of a bill read once, goes on once when the robot is free, and may be tried again after a refusal', async () => {
  enterEnvironment({ language: 'zh_CN', host: 'https://office.example' })
  resetInitParam()
  const { vpa, global } = cardSurroundings()
  const messages = useMsgList()
  messages.addMsg({ id: 'u', data: { modelID: 106 } })
  const show = () => mount(UploadInvoice, { props: { id: 'u', data: {} }, global, attachTo: document.body })
  const card = show()
  const button = card.get('button')

  async function choose(answer: object) {
    const stored = { code: 0, data: { id: 'f1', fileSize: 3 } }
    ask.mockImplementation(async ({ body }: { body?: unknown }) => (body ? stored : { data: answer }))
    const field = card.get('input')
    const files = [new File(['abc'], '发票.png', { type: 'image/png' })]
    Object.defineProperty(field.element, 'files', { value: files, configurable: true })
    await field.trigger('change')
    await flushPromises()
  }

  await choose({ success: true, errorMsg: '看不清' })
  expect(document.body.textContent).toContain('上传失败：看不清')
  expect(button.attributes('disabled')).toBeUndefined()
  expect(vpa.sendMessage).not.toHaveBeenCalled()

  messages.addMsg({ data: { modelID: 0 } })
  await choose({ success: true, errorMsg: '', fileId: 'read-1' })
  expect(vpa.sendMessage).not.toHaveBeenCalled()
  expect(button.attributes('disabled')).toBeDefined()
  // the user looks into another chat
  card.unmount()
  messages.addMsg({ data: { modelID: 1, text: '另一个问题的回答' } })
  show().unmount()
  const again = show()
  await flushPromises()
  const { searchParams } = new URL(ask.mock.lastCall?.[0].url)
  expect(JSON.parse(searchParams.get('fileList')!)).toEqual([{ fileId: 'f1', size: 3, name: '发票.png' }])
  expect(getData('uploadData')).toBe('read-1')
  expect(vpa.sendMessage).toHaveBeenCalledExactlyOnceWith({ msg: '303', display: false })
  again.unmount()
})
