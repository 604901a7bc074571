/*
 * Serves the list of a group's robots and the requests that add, look up, reset and remove them. A
 * handler finds its group from the request, or its robot by `id`, hands the change to
 * `groupRobots`, and shapes the robot it gets back with `record`. That one shape also decides, by
 * the asking member's role in the group, whether the webhook's address is part of the reply.
 */
import { spaces } from '../../company/people'
import { digitalStaff, robotPool, talkingRobots } from '../../company/robots'
import type { Call } from '../../http/call'
import { Refusal } from '../../http/reply'
import type { Routes } from '../../http/routes'
import type { GroupRobots } from '../../im/groupRobots'

type Robot = ReturnType<GroupRobots['get']>

/**
 * The given id is tried first as a messenger address and then as the group's number, so either
 * form finds the group. `imGroupId` wins over `groupId`, and an unknown group ends the request
 * with 404.
 */
const groupIdOf = (call: Call): string => {
  const { groups, addresses } = call.backend.messenger
  const given = call.text('imGroupId') || call.text('groupId')
  const id = groups.get(addresses.id(given))?.id ?? groups.byGid(Number(given))?.id
  if (!id) throw new Refusal(404, '群不存在')
  return id
}

/** Robots that the assistant speaks as. */
const AI = 3

/** Whoever knows the webhook's address can post through it: administrators alone are told. */
function record(call: Call, robot: Robot) {
  const { backend } = call
  // The token is taken out before the rest is spread into the reply. It leaves just inside
  // `accessToken`, for an owner or admin of the group and a robot that is not predefined;
  // otherwise that field is an empty string.
  const { token, groupId, logo, ...rest } = robot
  const affiliation = backend.messenger.groups.memberOf(groupId, String(call.member))?.affiliation
  const mayManage = affiliation === 'owner' || affiliation === 'admin'
  return {
    ...rest,
    id: String(robot.id),
    robotName: robot.name,
    aiRobotId: robot.robotType === AI ? robot.robotId : '',
    ytenantId: talkingRobots.find(({ robotId }) => robotId === robot.robotId)?.tenant ?? spaces[0]?.tenant,
    logo: logo.startsWith('/') ? backend.url + logo : logo,
    callbackUrl: robot.replyFlag ? `${backend.url}/ombra-aip-vpa/robot` : '',
    accessToken: mayManage && !robot.isPredefine ? `${backend.url}/robot/webhook/${token}` : '',
    documentationUrl: `${backend.url}/static/apps/robotGuide`,
  }
}

/**
 * Calls `require` with the robot's group and the asking member before handing the robot out, so
 * detail, reset and remove must all begin here.
 */
const own = (call: Call): Robot => {
  const { groupRobots, groupActions } = call.backend
  const robot = groupRobots.get(Number(call.text('id')))
  groupActions.require(robot.groupId, String(call.member))
  return robot
}

const path = '/intelligent-robot/client/group'

export const robotRoutes: Routes = {
  'GET /group/pc/getDigital': call => {
    const { groupRobots, url } = call.backend
    const groupId = groupIdOf(call)
    return {
      digitalUserInfoList: digitalStaff
        .filter(({ memberId }) => call.backend.messenger.groups.memberOf(groupId, memberId))
        .map(({ name: _name, ...colleague }) => colleague),
      callbackUrl: '',
      robotInfoVO: {
        addedRobotInfoList: groupRobots.of(groupId).map(robot => record(call, robot)),
        canAddedRobotInfoList: groupRobots.addable(groupId).map(({ icon, ...robot }) => ({
          ...robot,
          replyFlag: Number(robot.replyFlag),
          isPredefine: Number(robot.isPredefine ?? false),
          enableFlag: 1,
          logo: `${url}/static/icons/${icon}.svg`,
        })),
      },
    }
  },
  [`POST ${path}/countGroupRobot`]: call => ({
    robotNum: call.backend.groupRobots.of(groupIdOf(call)).length,
  }),
  [`POST ${path}/addGroupRobot`]: call => {
    const robot = robotPool.find(({ robotId }) => robotId === call.text('robotId'))
    if (!robot) throw new Refusal(1001200122003, '机器人不存在')
    const added = call.backend.groupRobots.add(groupIdOf(call), String(call.member), robot)
    return { groupDetail: record(call, added) }
  },
  [`POST ${path}/addCustomRobot`]: call => {
    const [name, logo, robotExplain] = [call.text('name'), call.text('logo'), call.text('robotExplain')]
    const added = call.backend.groupRobots.addOwn(groupIdOf(call), String(call.member), {
      name,
      logo,
      robotExplain,
    })
    return { groupDetail: record(call, added) }
  },
  [`POST ${path}/detailGroupRobot`]: call => ({ groupDetail: record(call, own(call)) }),
  [`GET ${path}/detailByRobotUserId`]: call => {
    // A robot that is not found is an answer here, not a refusal: the client reads `robotFlag` to
    // tell the two cases apart.
    const robot = call.backend.groupRobots.find(groupIdOf(call), call.text('robotUserId'))
    return robot ? { robotFlag: 'NORMAL', groupDetail: record(call, robot) } : { robotFlag: 'NON-EXIST' }
  },
  [`POST ${path}/resetGroupRobot`]: call => {
    const { id } = own(call)
    // Goes through `record` so that the role check also holds for the renewed address.
    return { accessToken: record(call, call.backend.groupRobots.reset(id, String(call.member))).accessToken }
  },
  [`POST ${path}/removeGroupRobot`]: call => {
    call.backend.groupRobots.remove(own(call).id, String(call.member))
    return {}
  },
}
