/** The people of the sample company. Their password is in `seed.ts`. */
export const departments = { 1: '产品研发部', 2: '市场销售部', 3: '综合管理部' } as const

type Department = keyof typeof departments

/** id, name, account name, title, department */
export const members: [number, string, string, string, Department][] = [
  [1001, '张三', 'zhangsan', '产品经理', 1],
  [2001, '李四', 'lisi', '前端工程师', 1],
  [2002, '王五', 'wangwu', '后端工程师', 1],
  [2003, '赵六', 'zhaoliu', '测试工程师', 1],
  [2004, '钱思远', 'qiansiyuan', '研发总监', 1],
  [2005, '孙雨桐', 'sunyutong', '交互设计师', 1],
  [2006, '周子墨', 'zhouzimo', '后端工程师', 1],
  [2007, '吴佳怡', 'wujiayi', '数据分析师', 1],
  [2008, '郑浩然', 'zhenghaoran', '运维工程师', 1],
  [2009, '冯晓晨', 'fengxiaochen', '客户端工程师', 1],
  [3001, '陈思琪', 'chensiqi', '市场总监', 2],
  [3002, '褚文轩', 'chuwenxuan', '大客户经理', 2],
  [3003, '卫若曦', 'weiruoxi', '品牌经理', 2],
  [3004, '蒋俊杰', 'jiangjunjie', '销售经理', 2],
  [3005, '沈梦瑶', 'shenmengyao', '销售助理', 2],
  [3006, '韩博文', 'hanbowen', '解决方案顾问', 2],
  [3007, '杨诗涵', 'yangshihan', '渠道经理', 2],
  [4001, '朱建国', 'zhujianguo', '总经理', 3],
  [4002, '秦雅婷', 'qinyating', '人事经理', 3],
  [4003, '尤嘉豪', 'youjiahao', '招聘专员', 3],
  [4004, '许静雯', 'xujingwen', '财务主管', 3],
  [4005, '何志强', 'hezhiqiang', '行政主管', 3],
  [4006, '吕欣妍', 'lvxinyan', '法务专员', 3],
  [4007, '施宇航', 'shiyuhang', '信息安全专员', 3],
]

export const spaces = [
  { id: 810001, tenant: 'xinghe2019', name: '星河科技有限公司', shortName: '星河科技' },
  { id: 810002, tenant: 'lanhai2021', name: '蓝海联合创新中心', shortName: '蓝海创新' },
]

/** Who belongs to the second space besides the first. */
export const partnerMembers = [1001, 2004, 3001, 3002, 4004]

/** Robots take part in groups like members. This one answers when it is mentioned. */
export const robot = { id: 'xinghe-robot-9001', name: '小星', icon: 'robot' }

/** Accounts on which the less common ways in can be tried. */
export const special = {
  locked: 4006,
  checksDevices: 4007,
  secondFactor: 4004,
  /** The company pays for his text messages and calls. */
  urges: 1001,
}
