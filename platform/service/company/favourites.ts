import type { Messaging } from '../im/index'
import type { Records } from '../personal/records'
import { members } from './people'
import { drawVoice } from './samples/voice'
import { bodyOf } from './talk/body'

const owner = 1001
const minute = 60_000
const idOf = (name: string) => String(members.find(member => member[1] === name)?.[0])

interface Saved {
  kind: number
  by: string
  /** The group's name; without one it comes from the chat with its sender. */
  group?: string
  /** The line that stands for it. */
  line: string
  data: { contentType: number; content?: unknown; extend?: object; title?: string; messages?: object[] }
}

const notes = [
  '上线前先在预发环境走一遍回滚。',
  '客户名单以周五导出的为准，之前的作废。',
  '会议室改在「会议室预订」里预订，按时段选择即可。',
  '报销单请附上行程单，缺一张会被退回。',
  '弱网下的重试间隔：1、2、4、8 秒，最长一分钟。',
  '新同事的账号找信息安全专员开通。',
  '图标统一用线性风格，线宽 1.6。',
  '版本号只在合并到主干之后再改。',
]

const note = (content: string): Saved => ({
  kind: 6,
  by: '李四',
  line: content,
  data: { contentType: 2, content },
})
/** With samples there is something to scroll and to search. */
const texts = (samples: boolean) =>
  samples
    ? Array.from({ length: 39 }, (_, index) => note(`${notes[index % notes.length]}（备忘 ${index + 1}）`))
    : notes.map(note)

/** The documents of the developers' group are there to be opened. */
function releaseNotes({ messenger }: Messaging) {
  const file = messenger.database
    .prepare<[string], { fid: string; title: string; size: number }>(
      'SELECT fid, title, size FROM libraryEntry WHERE fileExt = ? ORDER BY title LIMIT 1',
    )
    .get('docx')
  return { ...file, name: `${file?.title}.docx`, fileExt: 'docx', path: file?.fid }
}

/** One of each kind, the newest last. */
function kinds(messaging: Messaging, url: string, now: number): Saved[] {
  const { files, messenger } = messaging
  const sent = (line: string, speaker: string) =>
    bodyOf(files, { speaker, content: line, ts: now }, idOf(speaker))
  const voice = files.store(
    { name: '语音.wav', type: 'audio/wav', data: drawVoice(), thumbnail: null },
    '2003',
  )
  const picture = sent('[图片] 本周趋势.png 12,18,22,25,27,31,34', '孙雨桐')
  const plan = sent('[文件] 发布计划.md', '张三')
  const questions = sent('[文件] 访谈提纲.docx', '陈思琪')
  const part = (id: number, from: string, { contentType, body }: { contentType: number; body: object }) => ({
    id: `sample-saved-${id}`,
    type: 'chat',
    from: messenger.addresses.user(idOf(from)),
    to: messenger.addresses.user(String(owner)),
    contentType,
    content: JSON.stringify(body),
    dateline: now - (10 - id) * minute,
  })
  const card = (extend_type: string, fields: object) => ({
    contentType: 2,
    content: '',
    extend: { extend_type, ...fields },
  })
  const digest = '李四: 发布计划定了吗？\n张三: [文件] 发布计划.md\n李四: [图片]\n'
  const rollback =
    '灰度期间首页白屏，先看网关日志，再按发布说明里的步骤回滚。\n回滚后不要重复点“重新发布”，等监控恢复再通知大家。'
  const file = releaseNotes(messaging)
  return [
    {
      kind: 10,
      by: '陈思琪',
      line: '星河大厦',
      data: {
        contentType: 128,
        content: { address: '星河大厦', longitude: 116.397, latitude: 39.908 },
      },
    },
    {
      kind: 9,
      by: '李四',
      line: '孙雨桐',
      data: card('cardMessage', { from_id: '2005', title: '孙雨桐', content: '孙雨桐' }),
    },
    {
      kind: 8,
      by: '李四',
      line: digest,
      data: {
        contentType: 15,
        title: '张三和李四的聊天记录',
        content: digest,
        messages: [
          part(1, '李四', { contentType: 2, body: { content: '发布计划定了吗？' } }),
          part(2, '张三', plan),
          part(3, '李四', picture),
        ],
      },
    },
    {
      kind: 4,
      by: '冯晓晨',
      group: '周五羽毛球',
      line: '发球.mp4',
      data: { contentType: 10, ...sent('[视频] 发球.mp4', '冯晓晨').body },
    },
    {
      kind: 5,
      by: '陈思琪',
      group: '市场与产品例会',
      line: '客户沙龙报名进入倒计时',
      data: card('urlMessage', {
        title: '客户沙龙报名进入倒计时',
        url: `${url}/static/apps/news-salon`,
        icon: `${url}/static/icons/link.svg`,
      }),
    },
    {
      kind: 3,
      by: '赵六',
      line: '',
      data: { contentType: 64, content: { path: voice, duration: 3, name: '语音.wav' } },
    },
    { kind: 2, by: '孙雨桐', group: '市场与产品例会', line: '', data: { contentType: 8, ...picture.body } },
    { kind: 7, by: '陈思琪', line: '访谈提纲.docx', data: { contentType: 4, ...questions.body } },
    { kind: 7, by: '钱思远', group: '产品研发部', line: file.name, data: { contentType: 17, content: file } },
    {
      kind: 6,
      by: '赵六',
      group: '2.0 版本发布',
      line: rollback,
      data: { contentType: 2, content: rollback },
    },
  ]
}

/** The last ones were saved today, the others on one working day after the other. */
function savedAt(position: number, now: number): number {
  if (position < 4) return now - position * 47 * minute
  const day = new Date(now)
  day.setDate(day.getDate() - (position - 3))
  return day.setHours(9 + ((position * 5) % 9), (position * 17) % 60, 0, 0)
}

/** Fills the favourites of one member. */
export function seedFavourites(
  records: Records,
  messaging: Messaging,
  { url, now, samples }: { url: string; now: number; samples: boolean },
): void {
  const groups = new Map(messaging.messenger.groups.of(String(owner)).map(group => [group.name, group.id]))
  const all = [...texts(samples).toReversed(), ...kinds(messaging, url, now)]
  for (const [index, { kind, by, group, line, data }] of all.entries()) {
    const ts = savedAt(all.length - index, now)
    const { extend, ...said } = data
    const content = JSON.stringify({
      ...said,
      dateline: ts,
      ...(extend && { extend: JSON.stringify(extend) }),
    })
    const chat = group
      ? { chatId: groups.get(group), chatType: 'groupchat' }
      : { chatId: idOf(by), chatType: 'chat' }
    records.add(owner, 'favorite', {
      objId: `sample-favourite-${index + 1}`,
      objType: 170,
      favType: String(kind),
      favMid: idOf(by),
      favName: by,
      favAvatar: '',
      memberId: String(owner),
      content: line,
      extra: JSON.stringify({ ...chat, content }),
      ts,
    })
  }
}
