/*
 * Puts sample files into the libraries of groups and members. The tables give path, author and
 * time; `fileOf` makes the contents by the ending, and `seedDocuments` opens the folders, stores
 * the file and enters it under its author. A file's time reaches the library through a clock that
 * is set anew before each one.
 */
import type { Database } from 'better-sqlite3'
import type { Messaging } from '../im/index'
import { splitName } from '../library/entries'
import { Library } from '../library/library'
import { zip } from '../office/zip'
import { paper } from './papers'
import { members } from './people'
import { drawChart } from './picture'
import { startOf } from './talk/read'

/**
 * Owners and authors must be written just as in `members`: an unknown name would give the text
 * `undefined` as an id.
 */
const idOf = (name: string) => String(members.find(member => member[1] === name)?.[0])

/** Group, or member for his own library → path, author, time as in the talk. */
const libraries: Record<string, [string, string, string][]> = {
  产品研发部: [
    ['发布资料/发布检查表.xlsx', '李四', '-120'],
    ['发布资料/截图/数据看板.png', '李四', '-125'],
    ['测试报告/第一轮回归.docx', '赵六', '3 11:10'],
    ['测试报告/第二轮回归.docx', '赵六', '1 11:40'],
    ['2.0 版本发布说明（含回滚步骤与联系人）.docx', '钱思远', '-180'],
    ['弱网专项抓包记录.zip', '赵六', '-240'],
    ['全量回归用例.xlsx', '赵六', '1 17:25'],
    ['消息列表交互稿.pdf', '张三', '2 10:15'],
    ['会议纪要.txt', '张三', '2 15:50'],
  ],
  星河科技全员群: [
    ['制度/员工手册.docx', '秦雅婷', '19 10:05'],
    ['制度/差旅标准.xlsx', '许静雯', '17 14:30'],
    ['制度/信息安全须知.pdf', '施宇航', '8 15:45'],
    ['季度经营简报.pptx', '朱建国', '13 16:20'],
  ],
  体验改进小组: [
    ['走查清单.xlsx', '李四', '1 15:35'],
    ['走查办法.docx', '李四', '16 10:30'],
  ],
  蓝海联合项目组: [
    ['看板项目计划.xlsx', '钱思远', '2 11:05'],
    ['需求/看板需求清单.docx', '张三', '11 17:40'],
    ['需求/看板原型.png', '张三', '2 10:20'],
  ],
  星河蓝海协作群: [['联合发布/联合发布稿.docx', '陈思琪', '12 16:10']],
  数据看板项目: [
    ['数据口径.xlsx', '吴佳怡', '19 17:30'],
    ['图表组件说明.pdf', '李四', '15 14:05'],
  ],
  张三: [
    ['客户沙龙/沙龙演示.pptx', '张三', '1 17:45'],
    ['访谈提纲.docx', '张三', '6 14:15'],
    ['季度目标.xlsx', '张三', '7 11:20'],
  ],
  李四: [['性能优化汇报.pptx', '李四', '1 17:40']],
}

/** What every member finds in his own library. */
const welcome = members.map(([, name]): [string, [string, string, string][]] => [
  name,
  [['文库使用指南.pdf', name, '19 09:00']],
])

/**
 * Looked up by the file's name without its ending. A png in the tables needs an entry here, and a
 * zip needs one in `archives`.
 */
const pictures: Record<string, number[]> = {
  数据看板: [30, 26, 22, 18, 14],
  看板原型: [10, 24, 16, 32, 28],
}
const archives: Record<string, string[]> = {
  弱网专项抓包记录: ['弱网测试说明.txt', '登录.log', '断网重连.log'],
}

/** What is no text, by the ending. */
const others: Record<string, (title: string) => { type: string; data: Buffer }> = {
  png: title => ({ type: 'image/png', data: drawChart(pictures[title]!).data }),
  zip: title => ({
    type: 'application/zip',
    data: zip(Object.fromEntries(archives[title]!.map(name => [name, paper(name).data]))),
  }),
}

/**
 * Endings listed in `others` get their own type and data and no thumbnail; the rest is left to
 * `paper`.
 */
function fileOf(name: string) {
  const { title, fileExt } = splitName(name)
  const other = others[fileExt]?.(title)
  return other ? { name, ...other, thumbnail: null } : paper(name)
}

/** Gives each library of a new company something to read. */
export function seedDocuments(database: Database, { files, messenger }: Messaging, now: number): void {
  let time = now
  // The library reads `time` when it asks for the hour, not now, so the loop can date each file by
  // changing the variable.
  const { entries } = new Library(database, files, messenger.groups, () => time)
  const groups = new Map(messenger.groups.of(idOf('张三')).map(({ name, gid }) => [name, String(gid)]))
  // Pairs are joined rather than objects merged, because an owner may come twice: 张三 has documents
  // of his own and the guide, and keeps both.
  for (const [owner, documents] of [...Object.entries(libraries), ...welcome]) {
    // A name that is none of 张三's groups is taken for a member, whose library is called `member-`
    // and his id.
    const library = groups.get(owner) ?? `member-${idOf(owner)}`
    for (const [path, author, when] of documents) {
      time = startOf(when, now)
      // Reversing brings the file's name to the front whatever the depth: `发布资料/截图/数据看板.png` gives
      // the name, then `截图`, `发布资料`, which are turned round again for `openFolder`.
      const [name = '', ...folders] = path.split('/').toReversed()
      const member = idOf(author)
      const top = { library, folder: '0', member }
      const folder = entries.openFolder(top, folders.toReversed())
      entries.addFile({ ...top, folder }, files.store(fileOf(name), member), name)
    }
  }
}
