import { expect, it } from 'vitest'
import { greetingAt } from './greetings'

it.each([
  ['04:59', '更好的休息，才能更好的提升'],
  ['08:59', '嗨，早上好，一日之计在于晨！'],
  ['09:00', '做好计划 高效工作'],
  ['17:59', '放松一下抖擞抖擞精神，继续加油吧'],
  ['23:59', '晚上好，做好整理和汇总，效率更佳'],
])('greets at %s', (time, text) => expect(greetingAt(new Date(`2026-05-14T${time}`)).text).toBe(text))
