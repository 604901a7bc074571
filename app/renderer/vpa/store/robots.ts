import { defineStore } from 'pinia'
import { shallowRef } from 'vue'
import { type GroupRobot, jxEnv } from '../environment'

const nobody: GroupRobot = { digitalId: '', aiRobotId: '', name: '', logo: '', enableFlag: 0 }

/** The robots of a group, and the one that answers. */
export const useRobots = defineStore('robot', () => {
  const curRobot = shallowRef(nobody)
  const robotList = shallowRef<readonly GroupRobot[]>([])
  return {
    curRobot,
    robotList,
    setRobotList: (robots: readonly GroupRobot[]) => void (robotList.value = robots),
    /** Without a robot nobody answers. */
    setRobot(robot?: GroupRobot) {
      curRobot.value = robot?.aiRobotId ? robot : nobody
      jxEnv.digitalId = robot?.aiRobotId || undefined
      jxEnv.aiRobotInfo = robot?.aiRobotId ? robot : undefined
    },
  }
})
