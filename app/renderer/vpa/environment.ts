import { shallowReactive } from 'vue'
import type { StartRecord } from '#common/assistantPage'
import type { Fields } from '#common/json'

/** A robot of a group. Answers of the service have more fields. */
export interface GroupRobot extends Fields {
  aiRobotId: string
  name: string
  /** Empty for the assistant's own picture. */
  logo?: string
  /** 1, as a number or a text: may be used. */
  enableFlag?: number | string
  ytenantId?: string
}

/** A client of the desktop around the page, or that of a phone. */
export type Platform = 'JX_PC' | 'JX_APP'

export interface JxEnv extends Partial<StartRecord> {
  platform: Platform
  /** The group's robot that answers. */
  aiRobotInfo?: GroupRobot
}

/** What the panel has started the page with, and the robot that was chosen since. */
export const jxEnv = shallowReactive<JxEnv>({ platform: 'JX_PC' })

export function enterEnvironment(record: Partial<StartRecord>, platform: Platform = 'JX_PC') {
  for (const name of Object.keys(jxEnv)) Reflect.deleteProperty(jxEnv, name)
  Object.assign(jxEnv, record, { platform })
}

/** A phone calls its summaries differently, and does the same with them. */
export const asOnDesktop = (name: string) => name.replace(/^tolva_app_/, 'tolva_pc_')

/** Some scenes begin with the name of another one and count as that, too. */
export const isScene = (scene: string) => asOnDesktop(jxEnv.scene ?? '').startsWith(scene)
