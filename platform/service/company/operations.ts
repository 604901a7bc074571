/** Who can be reached when something breaks: day, name, extension. */
export const duty: [day: string, who: string, phone: string][] = [
  ['周一', '李四', '8201'],
  ['周二', '王五', '8202'],
  ['周三', '赵六 & 孙雨桐', '8203'],
  ['周四', '周子墨', '8204'],
  ['周五', '郑浩然', '8205'],
]

/** The newest first. */
export const builds = [
  { version: '2.0.0-rc.3', result: '构建成功，已部署到预发环境' },
  { version: '2.0.0-rc.2', result: '构建成功，已被 rc.3 取代' },
  { version: '2.0.0-rc.1', result: '构建失败，安装包签名缺失' },
]
