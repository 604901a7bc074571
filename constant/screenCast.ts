/** What the program that casts to a receiver tells the window. */
export type CastEvent =
  | { type: 'success'; data: 0 }
  | { type: 'sessionEnd'; code: number; msg: string }
  /** The screen was locked. */
  | { type: 'error'; code: 10; msg: string }

/** A receiver in the same network. */
export interface CastTarget {
  ip: string
  port: string
  pin: string
}

export const castEnded = '投屏已结束'

/** What users read when a session ends, by the plug-in's code. */
export const sessionEndMessages: Readonly<Record<string, string>> = {
  0: castEnded,
  2: '踢出投屏',
  [-1]: '未知原因',
  [-2]: '空指针',
  [-3]: '未初始化',
  [-4]: '重复初始化',
  [-6]: '网络错误, 请检查网络设置',
  [-11]: '解码失败',
  [-12]: '编码失败',
  [-13]: '投屏会话未发现',
  [-14]: '投屏会话被拒绝',
  [-15]: '接收端屏幕已满，无法接入',
  [-16]: 'Pin 码不正确',
  [-17]: '心跳超时',
  [-18]: '连接失败',
  [-19]: '编码参数无效',
  [-20]: '目标窗口被关闭（投屏中）',
  [-30]: '投影模式变化(手动切换投影模式)',
  [-31]: '接收端 heart_beat 消息中的 error 不正常',
}

export function sessionEndOf(code: number): CastEvent & { type: 'sessionEnd' } {
  const msg = sessionEndMessages[code]
  if (msg === undefined) return { type: 'sessionEnd', code: -100, msg: `未知错误 ${code}` }
  return { type: 'sessionEnd', code: code === 0 ? 1 : code, msg }
}
