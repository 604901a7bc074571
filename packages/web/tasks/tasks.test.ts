/*
 * Checks the way from messages to the task dialog with a stubbed store call and a mocked dialog
 * action, including the three ways in which no dialog opens.
 */
import { beforeEach, expect, it, vi } from 'vitest'
import { pageActions } from '#common/pageActions'
import { ServiceError, serviceApi } from '#http'
import { messageStage } from '#web/message/testing/messageStage'
import { messageToTask } from './messageToTask'

let stage: ReturnType<typeof messageStage>
const openWebDialog = vi.fn(async () => ({ close() {} }))
beforeEach(() => {
  stage = messageStage()
  openWebDialog.mockClear()
  pageActions.openWebDialog.ownedBy(async () => openWebDialog)
})

it('makes a task of words and pictures, and of nothing else', async () => {
  const store = vi.spyOn(serviceApi.task, 'cacheTaskData').mockResolvedValue({ key: 'k' })
  // A text that replies to another message still counts as words.
  const text = stage.message('theirsInGroup', { content: '改标题', extend: { reply: {} } })
  const picture = stage.message('theirsInGroup', { contentType: 8, content: { path: 'p.png' } })
  const file = stage.message('theirsInGroup', { contentType: 4, content: { name: 'a.md' } })

  // One file spoils the whole request: the text beside it is not stored either.
  await messageToTask({ messages: [text, file] })
  expect(document.body.textContent).toContain('只支持文字或者图片转任务')
  expect(store).not.toHaveBeenCalled()

  await messageToTask({ messages: [text, picture], qzId: '7', isMultiSelect: true })
  // The group is no project group, so applyId stays empty, while fromType 1 marks a group.
  expect(store.mock.calls[0]![0].taskData).toEqual({
    desc: ['改标题'],
    image: ['p.png'],
    lang: undefined,
    from: '项目组',
    fromType: 1,
    applyId: '',
    file: [],
  })
  expect(openWebDialog).toHaveBeenCalledExactlyOnceWith({
    url: expect.stringContaining('/sorrel-ec-logger/task/api/msgTransToTask?key=k&'),
    isMultiSelect: true,
  })
})

it('says why no task could be made', async () => {
  vi.spyOn(serviceApi.task, 'cacheTaskData').mockResolvedValue(
    new ServiceError({ code: 'x', message: '任务服务繁忙' }),
  )
  await messageToTask({ messages: [stage.message('theirs')] })
  expect(document.body.textContent).toContain('任务服务繁忙')
  expect(openWebDialog).not.toHaveBeenCalled()
})

it('opens no dialog later before somebody who has given up waiting for it', async () => {
  // A Promise runs its executor at once, so this placeholder is replaced by the resolver before
  // the call below begins.
  let answer = (_stored: { key: string }) => {}
  vi.spyOn(serviceApi.task, 'cacheTaskData').mockReturnValue(new Promise(done => (answer = done)))
  const done = messageToTask({ messages: [stage.message('theirs')] })
  // Until the waiting sign is there the click throws, and waitFor tries again. The service answers
  // only after that click.
  await vi.waitFor(() => document.querySelector<HTMLElement>('#customWaitLoading')!.click())
  answer({ key: 'k' })
  await done
  expect(openWebDialog).not.toHaveBeenCalled()
})
