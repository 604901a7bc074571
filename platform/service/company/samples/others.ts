/*
 * Supplies the sample messages that are not cards, in two shapes. `extendedTexts` gives texts
 * whose meaning lies in an `extend` object, told apart mostly by `extend_type`; `contents` gives
 * bodies paired with their content type, and the parts of a merged chat record. Both only build
 * plain data from file ids and addresses handed to them, so the files have to be stored before
 * either is called. `seedSamples` adds senders and times and encodes the bodies.
 */
import type { Pictures } from './views'

/** Texts that bring a record along, and what the client says in a chat itself. One of each kind. */
export function extendedTexts({ icon, picture, page }: Pictures, file: string) {
  // Shared by many kinds below, which spread it first and then add or replace fields:
  // `cloudApprovalMessage` keeps the content and address but has a title of its own.
  const link = {
    title: '客户沙龙报名进入倒计时',
    content: '月底周四，五楼多功能厅，期待与您见面。',
    webUrl: page,
  }
  const meeting = {
    webUrl: '',
    customData: { senderName: '李四', meetingId: '886012345', joinUrl: page },
  }
  // Each object is one group of label and value pairs; the first holds two pairs, the second one.
  const table = [{ 时间: '明天 10:00', 地点: '天狼星会议室' }, { 议题: '发布计划' }]
  // The key becomes the `extend_type` of the message, so a kind can stand here only once.
  const kinds: Record<string, object> = {
    shareMessage: link,
    urlMessage: { ...link, icon: icon('link') },
    storyMessage: link,
    schemeMessage: { ...link, icon: icon('rocket') },
    lightAppMessage: { ...link, icon: icon('apps'), from_name: '活动' },
    businessMessage: { ...link, from_type: 20, icon: icon('briefcase') },
    cloudApprovalMessage: { ...link, title: '报销审批' },
    sceneCardMessage: { ...link, mainImageUrl: picture },
    chatGroupAppMessage: { title: '群日程', webUrl: page, customData: { showTextArray: table } },
    businessTemplateMessage: { title: '会议通知', webUrl: page, customData: { showTextArray: table } },
    liveMessage: meeting,
    tencentMeeting: meeting,
    huaweiMeeting: { ...link, title: '华为会议', customData: { meetingId: '1', guestJoinUri: page } },
    cardMessage: { from_id: '2005', content: '孙雨桐', title: '孙雨桐' },
    honourMessage: { content: '{{userName}}，生日快乐！' },
    honourPublicMessage: { content: '本月之星' },
    honourRainMessage: { content: '金豆雨来了' },
    honourShareMessage: { content: '我获得了本月之星', textColor: '4b3588' },
    liveCardMessages: { customData: { id: 'approval-1' } },
    applyFileMessage: {
      customData: { name: '发布计划.docx', type: 'docx', size: 24_576, applyName: '张三', fid: file },
    },
    promptMessage: { customData: { prompt_type: 'AddIntelligentAssistant' } },
    miniProgramMessage: link,
  }
  // The visible text is the title where the fields have one at their top level, else the kind in
  // brackets: `cardMessage` shows 孙雨桐, `liveMessage` shows [liveMessage]. The second
  // `promptMessage` is written out because its key is already taken in `kinds`, and the invitation
  // because it carries `zeqdata` in place of an `extend_type`.
  return [
    ...Object.entries(kinds).map(([extend_type, fields]) => ({
      text: 'title' in fields ? String(fields.title) : `[${extend_type}]`,
      extend: { extend_type, ...fields },
    })),
    {
      text: '数智分身',
      extend: { extend_type: 'promptMessage', customData: { prompt_type: 'openDigitalAvatar' } },
    },
    {
      text: '日程邀请',
      extend: {
        zeqdata: {
          title: '日程邀请',
          content: '邀请你参加 2.0 发布评审',
          highlight: '2.0 发布评审',
          type: 25,
          type_detail: 'schedule_invite',
          notifyType: 'app',
          authorid: '2001',
          srcData: { sid: 'sample' },
        },
      },
    },
  ]
}

/** What the content itself can be, by its number on the wire. */
export function contents(
  stored: { picture: string; voice: string; file: string; document: string },
  { picture, page }: Pictures,
) {
  // One stored id serves as path, attachment id and file id. Name, type and size are fixed sample
  // values and are not read from the stored file.
  const file = {
    path: stored.file,
    attachId: stored.file,
    fid: stored.file,
    name: '发布计划.md',
    type: 'md',
    size: 96,
  }
  const image = { path: stored.picture, attachId: stored.picture, name: '趋势.png', type: 'png' }
  // Width and height repeat the size at which `drawChart` draws, 480 by 300; change them together.
  const shown = { ...image, size: 4_000, width: 480, height: 300, original: 1 }
  // Despite its name, `thumbId` gets the address of the picture from `Pictures`, not the id in
  // `stored`.
  const article = { title: '客户沙龙报名进入倒计时', digest: '月底周四，五楼多功能厅。', thumbId: picture }
  // A part of the merged record. Its content is encoded here, unlike that of `bodies`, which stays
  // an object until the message is appended. Odd ids come from 1001 and even ones from 2001, so
  // part 3, the file, is 1001's.
  const said = (id: number, contentType: number, content: object) => ({
    id: `sample-part-${id}`,
    contentType,
    content: JSON.stringify(content),
    from: id % 2 ? '1001' : '2001',
  })
  // Put in `customData` and encoded as `extend`, then encoded once more by `said` as part of the
  // content, so a reader has to parse twice.
  const relay = {
    isSolitaire: true,
    title: '#接龙 周五晚羽毛球',
    solitaireList: [{ id: '1', content: '赵六' }],
  }
  // The first three parts of `record` match the preview lines that `seedSamples` writes for the
  // merged message; change both together. In `bodies`, type 32 holds a list of three articles, of
  // which only the first shows its cover.
  return {
    record: [
      said(1, 2, { content: '发布计划定了吗？' }),
      said(2, 8, { content: shown }),
      said(3, 4, { content: file }),
      said(4, 2, { content: relay.title, extend: JSON.stringify({ customData: relay }) }),
    ],
    bodies: [
      [4, { content: file }],
      [8, { content: shown }],
      [9, { content: { message: '恭喜发财' } }],
      [10, { content: { path: stored.picture, name: '演示.mp4', type: 'mp4', size: 4_000 } }],
      [16, { content: { ...article, contentSourceUrl: page } }],
      [
        32,
        {
          content: ['上季度营收同比增长 23%', '研发专访：把启动时间缩短 300 毫秒', '新员工手册'].map(
            (title, index) => ({ ...article, title, contentSourceUrl: page, showCoverPic: index === 0 }),
          ),
        },
      ],
      [
        17,
        {
          content: {
            ...file,
            fid: stored.document,
            fileShareCode: 'sample',
            name: '需求说明.docx',
            type: 'docx',
            fileEdit: true,
          },
        },
      ],
      [64, { content: { path: stored.voice, duration: 3, name: '语音.wav' } }],
      [128, { content: { address: '星河大厦', longitude: 116.397, latitude: 39.908 } }],
      [256, { content: { title: '分享' } }],
    ] as [contentType: number, body: object][],
  }
}
