// As files: one of them is shown, and each start would load all within the script.
import afternoon from '../../pictures/greetings/afternoon.svg?no-inline'
import beforedawn from '../../pictures/greetings/beforedawn.svg?no-inline'
import evening from '../../pictures/greetings/evening.svg?no-inline'
import forenoon from '../../pictures/greetings/forenoon.svg?no-inline'
import morning from '../../pictures/greetings/morning.svg?no-inline'

/** By the hour at which each begins to hold. */
const greetings = [
  { from: 0, picture: beforedawn, text: '更好的休息，才能更好的提升' },
  { from: 5, picture: morning, text: '嗨，早上好，一日之计在于晨！' },
  { from: 9, picture: forenoon, text: '做好计划 高效工作' },
  { from: 12, picture: afternoon, text: '放松一下抖擞抖擞精神，继续加油吧' },
  { from: 18, picture: evening, text: '晚上好，做好整理和汇总，效率更佳' },
]

export const greetingAt = (time: Date) => greetings.findLast(({ from }) => time.getHours() >= from)!
