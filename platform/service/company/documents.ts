import type { Database } from 'better-sqlite3'
import type { Messaging } from '../im/index'
import { splitName } from '../library/entries'
import { Library } from '../library/library'
import { paper } from './papers'
import { members } from './people'
import { drawChart } from './picture'

const hour = 3_600_000
const idOf = (name: string) => String(members.find(member => member[1] === name)?.[0])

/** Path, author, age in hours. */
const documents: [string, string, number][] = [
  ['发布资料/发布检查表.xlsx', '李四', 2],
  ['发布资料/截图/首页.png', '李四', 2],
  ['测试报告/第一轮回归.docx', '赵六', 27],
  ['测试报告/第二轮回归.docx', '赵六', 26],
  ['2.0 版本发布说明（含回滚步骤与联系人）.docx', '钱思远', 3],
  ['弱网专项抓包记录.zip', '赵六', 4],
  ['全量回归用例.xlsx', '赵六', 10],
  ['消息列表交互稿.pdf', '张三', 25],
  ['会议纪要.txt', '张三', 50],
]

/** What is no text, by the ending. */
const others: Record<string, () => Buffer> = {
  png: () => drawChart([30, 26, 22, 18, 14]).data,
  zip: () => Buffer.alloc(1_860_000),
}

/** Gives the developers' group something to look at in its library. */
export function seedDocuments(database: Database, { files, messenger }: Messaging, now: number): void {
  const group = messenger.groups.of(idOf('张三')).find(({ name }) => name === '产品研发部')
  if (!group) return
  let time = now
  const { entries } = new Library(database, files, messenger.groups, () => time)
  for (const [path, author, age] of documents) {
    time = now - age * hour
    const [name = '', ...folders] = path.split('/').toReversed()
    const member = idOf(author)
    const data = others[splitName(name).fileExt]?.() ?? paper(name)
    const file = files.store({ name, type: 'application/octet-stream', data, thumbnail: null }, member)
    const top = { library: String(group.gid), folder: '0', member }
    entries.addFile({ ...top, folder: entries.openFolder(top, folders.toReversed()) }, file, name)
  }
}
