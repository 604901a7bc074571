import { Refusal } from '../http/reply'
import { bare, open, portal } from '../http/routes'
import { page } from '../pages/companyPage'

/** The sample company's screen for casts, and one that anybody may use. */
const receivers = [
  { code: '6887', ip: '127.0.0.1', name: '天狼星会议室', isOwn: true },
  { code: '2046', ip: '127.0.0.2', name: '前台大屏', isOwn: false },
]

const answerFor = (code: string | undefined, isOwn: boolean) => {
  const found = receivers.find(receiver => receiver.code === code && receiver.isOwn === isOwn)
  return { deviceinfo: found ? { ips: found.ip, name: found.name } : {} }
}

/** Where the company keeps the list of its receivers. */
export const receiverList = portal('/sorrel-ec-support/rest/v1/miracast', {
  'GET /address/:space': ({ backend }) => ({
    hostName: backend.url,
    port: '',
    suggestRoute: '/touping/own',
    suggestParam: 'devicecode',
  }),
})

export const castReceivers = bare('/touping', {
  'GET /own': open(({ query }) => answerFor(query.devicecode, true)),
  'GET /bjcast/v1/receiver': open(({ query }) => answerFor(query.devicecode, false)),
})

const note = '<p style="color:#646a73">本地投屏，不传输声音和画面。关闭这个窗口即结束投屏。</p>'

/** What a receiver shows, and the meeting provider's help on its rooms. */
export const castPages = bare('', {
  'GET /cast-receivers/:ip': open(({ params }) => {
    const found = receivers.find(({ ip }) => ip === params.ip)
    if (!found) throw new Refusal(404, '投屏会话未发现', undefined, 404)
    return page(found.name, `<p>正在显示这台电脑的屏幕</p>${note}`)
  }),
  'GET /meeting-site/support/topic/1931/index.html': open(() =>
    page('安装 Rooms 应用', '<p>请联系会议室管理员，在会议室的设备上安装 Rooms 应用。</p>'),
  ),
  'GET /meeting-site/cloud-rooms.html': open(() => page('Rooms 会议室', '<p>会议室的屏幕、会议和投屏。</p>')),
})
