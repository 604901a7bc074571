import { robot } from './people'

/** What a robot that can be added to groups is and does. */
export interface PoolRobot {
  robotId: string
  robotUserId: string
  name: string
  icon: string
  robotExplain: string
  /** 3: an AI robot, which the composer offers among its commands. */
  robotType: 1 | 3
  /** Answers when it is mentioned. */
  replyFlag: boolean
  isPredefine?: boolean
  /** Of another company. */
  tenant?: string
}

const entry = (
  number: number,
  name: string,
  icon: string,
  robotExplain: string,
  rest: Pick<PoolRobot, 'robotType' | 'replyFlag' | 'isPredefine' | 'tenant'>,
): PoolRobot => ({
  robotId: String(number),
  robotUserId: `xinghe-robot-${number}`,
  name,
  icon,
  robotExplain,
  ...rest,
})

/** The company's robots. */
export const robotPool: PoolRobot[] = [
  {
    ...entry(9001, robot.name, robot.icon, '熟悉项目资料，随时解答问题', { robotType: 3, replyFlag: true }),
    robotUserId: robot.id,
  },
  entry(9002, '构建播报', 'speakerphone', '播报构建和发布的结果', { robotType: 1, replyFlag: true }),
  entry(9003, '值班提醒', 'calendar-event', '每天提醒当天的值班人', { robotType: 1, replyFlag: true }),
  entry(9004, '会议纪要', 'notes', '整理会议内容，列出待办', { robotType: 3, replyFlag: false }),
  entry(9005, '数据周报', 'chart-bar', '每周一发送上周的业务数据', { robotType: 1, replyFlag: false }),
]

/** They speak through the assistant's page alone. The last one is switched off. */
export const talkingRobots: PoolRobot[] = [
  entry(9101, '写作助手', 'pencil', '起草通知、邀请函和工作周报', { robotType: 3, replyFlag: false }),
  entry(9102, '术语助手', 'language', '公司术语的中英文对照', {
    robotType: 3,
    replyFlag: false,
    tenant: 'lanhai2021',
  }),
  entry(9103, '数据助手', 'chart-bar', '解读业务数据', { robotType: 3, replyFlag: false }),
]

/** Colleagues of the company's own making, who are members of groups like people. The second one is switched off. */
export const digitalStaff = [
  { memberId: 'xinghe-staff-1', digitalId: 'd1', name: '知行', assistantType: 1, deactivate: 0 },
  { memberId: 'xinghe-staff-2', digitalId: 'd2', name: '旧版助理', assistantType: 2, deactivate: 1 },
]
export const digitalColleague = (id: string) => digitalStaff.find(({ memberId }) => memberId === id)
