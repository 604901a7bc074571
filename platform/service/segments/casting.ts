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

/** What a receiver shows, and the meeting provider's help on its rooms. */
export const castPages = bare('', {
  'GET /cast-receivers/:ip': open(call => {
    const found = receivers.find(({ ip }) => ip === call.params.ip)
    if (!found) throw new Refusal(404, '投屏会话未发现', undefined, 404)
    const note = '本地投屏，不传输声音和画面。关闭这个窗口即结束投屏。'
    return page(
      call,
      found.name,
      t => `<p>${t('正在显示这台电脑的屏幕')}</p><p style="color:#646a73">${t(note)}</p>`,
    )
  }),
  'GET /meeting-site/support/topic/1931/index.html': open(call =>
    page(
      call,
      '安装 Rooms 应用',
      t => `<p>${t('请联系会议室管理员，在会议室的设备上安装 Rooms 应用。')}</p>`,
    ),
  ),
  'GET /meeting-site/cloud-rooms.html': open(call =>
    page(call, 'Rooms 会议室', t => `<p>${t('会议室的屏幕、会议和投屏。')}</p>`),
  ),
})
