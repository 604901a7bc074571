import { open } from '../http/routes'
import { html } from '../http/reply'

const day: [time: string, title: string, place: string][] = [
  ['09:30', '产品研发部晨会', '四楼会议室'],
  ['14:00', '2.0 版本评审', '线上'],
  ['16:30', '客户沙龙筹备', '五楼'],
]

const styles = `
  body { margin: 0; padding: 12px 16px; font: 14px/1.6 system-ui, sans-serif; color: #1d2129; background: #fff }
  h1 { display: flex; justify-content: space-between; margin: 0 0 8px; font-size: 14px }
  a { font-weight: 400; font-size: 12px; color: #2558b8; text-decoration: none }
  li { display: flex; gap: 12px; padding: 8px 0 } ul { margin: 0; padding: 0; list-style: none }
  time, small { color: #616876; font-size: 12px; line-height: 22px }`

/** Shows the schedules of the day on the desktop. Its link asks the client to load it anew. */
export const dayWidget = open(call => {
  const date = new Date(call.backend.now()).toLocaleDateString('zh-CN', { month: 'long', day: 'numeric' })
  const items = day.map(
    ([time, title, place]) => `<li><time>${time}</time><div>${title}<br><small>${place}</small></div></li>`,
  )
  return html(
    `<!doctype html><html lang="zh-CN"><meta charset="utf-8"><title>今日日程</title><style>${styles}</style>` +
      `<h1>${date}<a href="?type=reload&t=${call.backend.now()}">刷新</a></h1><ul>${items.join('')}</ul></html>`,
  )
})
