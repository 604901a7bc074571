import { createPinia, setActivePinia } from 'pinia'
import { beforeEach, expect, it } from 'vitest'
import { fieldsOf } from '#common/json'
import { continueTalk } from '../chat/addressee'
import { enterEnvironment } from '../environment'
import { chooseRobot } from '../facade/robots'
import { __shared, resetShared } from '../shared'
import { useInput } from './input'
import { useMsgList } from './messages'

let messages: ReturnType<typeof useMsgList>
beforeEach(() => {
  document.body.innerHTML = ''
  enterEnvironment({ language: 'zh_CN' })
  resetShared()
  setActivePinia(createPinia())
  messages = useMsgList()
})

const models = () => messages.list.map(({ data }) => data.modelID)

it.each(['StreamText', 'AICard'])('takes one question at a time, until %s is written', modelID => {
  expect(messages.addISay({ msg: '一' })).toBe(true)
  const [, thinking] = messages.list
  expect(messages.addISay({ msg: '二' })).toBe(false)
  messages.addMsg({ data: { modelID: 'DividerCard', text: '换人' } })
  expect(models()).toEqual(['ISay', 0])
  expect(document.body.textContent).toContain('请稍等，正在思考中...')

  messages.addMsg({ data: { modelID } })
  expect(messages.list[1]!.id).toBe(thinking!.id)
  expect(messages.addISay({ msg: '二' })).toBe(false)
  messages.setMeta(thinking!.id, { status: 'generated' })
  messages.addMsg({ data: { modelID: 'DividerCard', text: '换人' } })
  expect(messages.addISay({ msg: '二' })).toBe(true)
  expect(models()).toEqual(['ISay', modelID, 'DividerCard', 'ISay', 0])
})

it('takes an answer for one that has not acted yet, whatever stood in its place', () => {
  messages.addISay({ msg: '报销' })
  messages.setAllLoaded()
  messages.addMsg({ data: { modelID: 106 } })
  const [question, answer] = messages.list.map(({ id }) => messages.meta[id]?.opened)
  expect([question, answer]).toEqual([true, false])
})

it('marks the button of the last card that a question names', () => {
  messages.addMsg({ id: 'choice', data: { modelID: 104 } })
  messages.setBtnStatus({ id: 'choice', status: '0', btnList: [{ name: '确定' }] })
  messages.addMsg({ data: { modelID: 'FeedBack' } })
  messages.addISay({ msg: '确定' })
  expect(messages.btnStatus.choice).toMatchObject({ status: '1', btnName: '确定' })
  expect(messages.list[2]!.data.data).toMatchObject({ needConfirm: 'choice', msg: '确定' })
})

it('keeps what was being typed while an earlier question is asked again', () => {
  const input = useInput()
  input.value = '周五的'
  input.setState({ value: '几点开会？' })
  input.setState({ value: '在哪里？' })
  input.asked('几点开会？')
  expect(input.value).toBe('在哪里？')
  input.asked('在哪里？')
  expect(input.value).toBe('周五的')
})

it('forgets everything but the greeting', () => {
  for (const id of ['hello-hi', 'x', 'hello-tips']) messages.addMsg({ id, data: { modelID: 1 } })
  messages.forget()
  expect(messages.list.map(({ id }) => id)).toEqual(['hello-hi', 'hello-tips'])
})

it('asks whoever gave an answer what is pressed in it, and says who answers', () => {
  const choose = (aiRobotId: string) =>
    chooseRobot({ aiRobotId, digitalId: aiRobotId, name: aiRobotId, logo: '', enableFlag: 1 })
  choose('财务')
  messages.addISay({ msg: '报销' })
  continueTalk(__shared.talk, 'c-7')
  messages.addMsg({ id: 'first', data: { modelID: 1 } })
  const answer = messages.list.at(-1)!.id
  messages.addISay({ msg: '还有呢' })
  choose('人事')
  messages.addMsg({ data: { modelID: 1 } })

  messages.addISay({ msg: '请假' })
  messages.addMsg({ data: { modelID: 1 } })
  messages.addISay({ msg: '差旅标准' }, messages.speakerAt(answer))
  const told = messages.list.flatMap(({ data }) =>
    data.to ? [(data.text ?? fieldsOf(data.data).msg) as string] : [],
  )
  expect(told).toEqual([
    '财务 智能助手为您服务',
    '报销',
    '还有呢',
    '人事 智能助手为您服务',
    '请假',
    '财务 智能助手为您服务',
    '差旅标准',
  ])
  expect(messages.list.at(-2)!.data.to).toMatchObject({ digitalCode: '财务', chatId: 'c-7' })
})
