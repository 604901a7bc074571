import { $eventbus } from '#common/eventbus'
import { isRobot } from '#common/ids'
import { type Fields, fieldsOf, numberIn, readFields, textOf } from '#common/json'
import { lang } from '#common/language'
import type { IMMessage } from '#im/cache/messages/message'
import { Toast } from '#web/base'
import { addressValues } from '#web/shared/cards/addressValues'
import { openMessageAddress } from '#web/shared/cards/openMessageAddress'
import { shownQuestion } from '../answered'
import { ownUserId } from '../runCardButton'

/**
 * Asks the robot that sent the card, in the user's name. What others would have him say, or what does not stand on the
 * card, is his to send.
 */
function ask(question: Fields, shown: string, message: IMMessage) {
  const { fromRoster: robot, from } = message
  const text = textOf(question.text)
  if (!text || !robot) return
  if (!isRobot(robot.id) || text.trim() !== shown.trim()) {
    if (isRobot(robot.id)) $eventbus.$emit('atSomeBody', robot)
    return void $eventbus.$emit('addContent', text)
  }
  const { businessTenantId = '', serviceCode = '' } = addressValues(message)
  $eventbus.$emit('onSendToRobot', {
    content: `@${robot.name} ${text}`,
    atuser: [],
    robotBusiness: {
      isAt: true,
      atRobotId: robot.id,
      atRobotName: robot.name,
      ...question,
      tqeGroupName: from?.name,
      vltUserId: ownUserId(),
      businessTenantId,
      serviceCode,
    },
  })
}

/** Goes on with the question that the card answers, in the robot's own dialog. */
function goOn(card: IMMessage) {
  const { fromRoster } = card
  const asked = shownQuestion(card)
  if (!asked || !fromRoster) return
  const callback = (robot: object | undefined) => {
    if (numberIn(fieldsOf(robot).enableFlag) === 0) {
      return void Toast(lang('该机器人已从群机器人管理节点关闭，无法使用'))
    }
    const question = asked.replace(`@${fromRoster.name}`, '')
    $eventbus.$emit('openRobot', { robot: robot ?? {}, sceneOfVpa: 'robot_ai', replyText: question })
  }
  $eventbus.$emit('onGetRobotInfo', { robotId: fromRoster.id, callback })
}

/** Answers a click on one of a card's suggestions. `isCut`: the user has not read all of it. */
export function followEntry(
  { showText, operationType, operationData }: Fields,
  message: IMMessage,
  isCut = false,
): void {
  const data = readFields(operationData)
  switch (Number(operationType)) {
    case 0:
      return void openMessageAddress(textOf(data.webUrl) || textOf(data.url), message)
    case 2:
    case 99:
      return ask(data, isCut ? '' : textOf(showText), message)
    case 98:
      return goOn(message)
  }
}
