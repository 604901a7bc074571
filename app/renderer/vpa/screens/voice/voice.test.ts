import { mount } from '@vue/test-utils'
import { beforeEach, expect, it, vi } from 'vitest'
import type { DictationEvent } from '../../speech/dictation'
import { cardSurroundings } from '../../testing/fakeVpa'
import { useHold } from './useHold'
import { useRecording } from './useRecording'

beforeEach(() => {
  localStorage.clear()
  vi.useFakeTimers()
})

/** A button to hold, and a dictation that hears what the test says. */
function open(sendMessage = vi.fn(() => true)) {
  const { global } = cardSurroundings({ sendMessage })
  const dictation = { stop: vi.fn(), cancel: vi.fn() }
  let tell!: (event: DictationEvent) => void
  let recording!: ReturnType<typeof useRecording>
  const setup = () => {
    recording = useRecording(given => {
      tell = given
      return dictation
    })
    const { hold } = useHold(recording.start, recording.stop)
    return { hold }
  }
  const button = mount({ setup, template: '<button v-on="hold" />' }, { global })
  const hear = (eventType: 'recognizerProgress' | 'recognizerSuccess', resultText: string) =>
    tell({ eventType, resultText })
  const press = async (pointerType: string, time = 400) => {
    await button.trigger('pointerdown', { pointerType, isPrimary: true, button: 0 })
    vi.advanceTimersByTime(time)
  }
  return { button, recording, dictation, hear, press, sendMessage }
}

const foot = { clientX: innerWidth - 10, clientY: innerHeight - 100 }
const left = { clientX: 10, clientY: innerHeight - 131 }

it.each([
  ['a finger at the foot of the page sends', 'touch', foot, 'pointerup', 1],
  ['a finger higher up at the left drops', 'touch', left, 'pointerup', 0],
  ['a mouse sends, wherever it is', 'mouse', left, 'pointerup', 1],
  ['a mouse that leaves the button sends', 'mouse', left, 'pointerleave', 1],
])('%s what was said', async (_name, pointerType, place, end, times) => {
  const { button, recording, hear, press, sendMessage } = open()
  await press(pointerType)
  hear('recognizerProgress', '明天')
  await button.trigger('pointermove', place)
  await button.trigger(end)
  expect(recording.isRecording.value).toBe(false)
  hear('recognizerSuccess', '明天开会')
  expect(sendMessage.mock.calls).toEqual(Array(times).fill([{ msg: '明天开会' }]))
  expect(recording.isEditing.value).toBe(false)
})

it('lets the user correct what a finger at the right has left, and keeps his own words', async () => {
  const sendMessage = vi.fn().mockReturnValueOnce(false).mockReturnValue(true)
  const { button, recording, hear, press } = open(sendMessage)
  const { correction, isEditing, sendCorrection } = recording
  const say = async () => {
    await press('touch')
    hear('recognizerProgress', '明天')
    await button.trigger('pointermove', { ...left, clientX: innerWidth - 10 })
    await button.trigger('pointerup')
  }
  await say()
  expect(correction.value).toBe('明天')
  hear('recognizerProgress', '明天开会')
  expect(correction.value).toBe('明天开会')
  correction.value = '后天开会'
  hear('recognizerSuccess', '明天开会吗')

  // an answer is still on its way
  sendCorrection()
  expect([isEditing.value, correction.value]).toEqual([true, '后天开会'])
  sendCorrection()
  expect([isEditing.value, correction.value]).toEqual([false, ''])
  expect(sendMessage.mock.lastCall).toEqual([{ msg: '后天开会' }])

  await say()
  recording.endCorrection()
  hear('recognizerSuccess', '明天开会')
  expect([isEditing.value, correction.value, sendMessage.mock.calls.length]).toEqual([false, '', 2])
})

it('takes a key for the button, too', async () => {
  const { button, recording, hear, sendMessage } = open()
  const hold = async (key: string) => {
    await button.trigger('keydown', { key: ' ' })
    vi.advanceTimersByTime(400)
    await button.trigger('keydown', { key: ' ', repeat: true })
    expect(recording.isRecording.value).toBe(true)
    await button.trigger(key === ' ' ? 'keyup' : 'keydown', { key })
    hear('recognizerSuccess', '明天开会')
  }
  await hold('Escape')
  expect(sendMessage).not.toHaveBeenCalled()
  await hold(' ')
  expect(sendMessage).toHaveBeenCalledOnce()
})

it('records nothing for a short press', async () => {
  const { button, recording, press } = open()
  await press('mouse', 399)
  expect(document.body.classList.contains('no-select')).toBe(true)
  await button.trigger('pointerup')
  vi.advanceTimersByTime(1000)
  expect(recording.isRecording.value).toBe(false)
  expect(document.body.classList.contains('no-select')).toBe(false)
})
