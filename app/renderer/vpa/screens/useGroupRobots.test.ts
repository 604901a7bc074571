import { enableAutoUnmount, mount } from '@vue/test-utils'
import { afterEach, expect, it, vi } from 'vitest'
import { enterEnvironment } from '../environment'
import { sendMessage } from '../chat/sendQuestion'
import { useMsgList } from '../store/messages'
import { cardSurroundings } from '../testing/fakeVpa'
import { useGroupRobots } from './useGroupRobots'

enableAutoUnmount(afterEach)

it('asks the question that opened the panel first, however slow the service is', async () => {
  enterEnvironment({ scene: 'robot_ai', host: 'http://service.example', digitalId: 'r2', msg: '总结一下' })
  vi.spyOn(globalThis, 'fetch').mockReturnValue(new Promise(() => {}))
  const { global } = cardSurroundings()
  const setup = () => {
    useGroupRobots()
    return () => ''
  }
  mount({ setup }, { global })
  const robotList = ['r1', 'r2'].map(aiRobotId => ({ aiRobotId, name: aiRobotId, ytenantId: 'partner' }))
  const data = { type: 'robot_ai/robot-list-callback', data: { robotList } }
  dispatchEvent(new MessageEvent('message', { data }))

  const question = useMsgList().list.find(({ data: { modelID } }) => modelID === 'ISay')
  expect(question?.data).toMatchObject({
    data: { msg: '总结一下' },
    to: { digitalCode: 'r2', tenantid: 'partner' },
  })
  expect(sendMessage({ msg: '别的' })).toBe(false)
})
