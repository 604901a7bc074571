// @vitest-environment happy-dom
import { flushPromises } from '@vue/test-utils'
import { effectScope } from 'vue'
import { afterEach, expect, it, vi } from 'vitest'
import { emptyStore, vuexBridge } from '#common/vuexBridge'
import { ServiceError, serviceApi } from '#http'
import { KWIMCache } from '#im/cache'
import { messageStage } from '#web/message/testing/messageStage'
import { useUrging } from './useUrging'

afterEach(() => {
  vi.restoreAllMocks()
  vuexBridge.connect()
})

type Options = Parameters<ReturnType<typeof KWIMCache.getMessageManager>['urgentMessage']>[0]
const answers = ({ success }: Options) => success?.(undefined)
function losesAnswer({ reqParams, error }: Options) {
  KWIMCache.getMessageManager().updateCache({ id: reqParams.packetId, urgentInfo: { dingTs: 5 } })
  error?.()
}

it.each([answers, losesAnswer])('urges whom it can reach, once, and says what was refused', async service => {
  const { message } = messageStage()
  vuexBridge.connect({ ...emptyStore, language: { '服务异常(500)': 'Service error (500)' } })
  const { ding } = serviceApi
  vi.spyOn(ding, 'getSMSCount').mockResolvedValue({ SMSCount: 1 })
  vi.spyOn(ding, 'filterCannotDing').mockResolvedValue({ 1002: true, 1003: false })
  const texts = vi.spyOn(ding, 'urgentMsgBySMS')
  texts.mockResolvedValue(new ServiceError({ code: 'x', message: '号码无效' }))
  const urge = vi.spyOn(KWIMCache.getMessageManager(), 'urgentMessage')
  urge.mockImplementationOnce(({ error }) => error?.({ message: '服务异常(500)' }))
  urge.mockImplementation(service)
  const target = { messageId: message('mineInGroup').id, sessionVersion: 3, entityId: 'g1' }
  const urgentPermissOpt = { hasUrgentSMSPermiss: true, hasUrgentPhoneCallPermiss: true }
  const closed = vi.fn()
  const form = effectScope().run(() => useUrging({ ...target, type: 'groupchat', urgentPermissOpt }, closed))!
  await flushPromises()
  expect(form.choosable.value.map(({ id }) => id)).toEqual(['1002'])
  expect(form.canSend.value).toBe(false)

  form.receivers.value = ['1002', '1003']
  form.way.value = 'appAndPhone'
  expect([form.alert.value, form.canSend.value]).toEqual(['', true])
  form.receivers.value = Array.from({ length: 21 }, (_, index) => `${1002 + index}`)
  expect([form.alert.value, form.canSend.value]).toEqual(['电话加急不得超过20人，请重新选择', false])
  form.way.value = 'appAndMsg'
  expect(form.alert.value).toContain('短信余额不足')
  form.receivers.value = ['1002']
  await form.send()
  expect(document.body.textContent).toContain('Service error (500)')
  expect([texts.mock.calls, closed.mock.calls, form.receivers.value]).toEqual([[], [], ['1002']])

  void form.send()
  await form.send()
  await flushPromises()
  expect(urge).toHaveBeenCalledTimes(2)
  expect(urge.mock.lastCall![0].reqParams).toMatchObject({ chatId: 'g1', dingUserIds: ['1002'] })
  expect(texts).toHaveBeenCalledOnce()
  expect(document.body.textContent).toContain('号码无效')
  expect(closed).toHaveBeenCalledOnce()
})
