const here = '/static/apps/browser'
const next = name => `${here}?title=${encodeURIComponent(name)}&n=${Date.now()}`
const library = { dirId: '0', fromId: '', dataFrom: 1, navigation: [{ title: '我的文件' }] }
const file = { fid: '1', filename: '示例.txt' }
let opened

const show = (id, line) => (document.getElementById(id).textContent += `${line}\n`)
const showStorage = () =>
  (document.getElementById('stored').textContent = JSON.stringify({ ...sessionStorage }, null, 1))
const post = message => () => postMessage(message, '*')

function clickLink(properties, options = {}) {
  const link = Object.assign(document.createElement('a'), { href: next('后台标签页') }, properties)
  document.body.append(link)
  link.dispatchEvent(new MouseEvent('click', { bubbles: true, cancelable: true, ...options }))
  link.remove()
}

const groups = {
  窗口: {
    打开标签页: () => (opened = open(next('新标签页'))),
    在后台打开: () => clickLink({ target: '_blank' }, { ctrlKey: true }),
    打开窗口: () => (opened = open(next('小窗口'), '_blank', 'width=600,height=400')),
    打开空白页: () => (opened = open('about:blank')),
    向它发消息: () => opened?.postMessage({ type: 'hello', from: document.title }),
    关闭它: () => opened?.close(),
    转到它: () => opened?.focus(),
    关闭自己: () => close(),
  },
  页面: {
    改标题: () => (document.title = `标题 ${new Date().toLocaleTimeString()}`),
    改图标: () => (document.querySelector('link').href = '/static/icons/star.svg'),
    写会话存储: () => {
      sessionStorage.setItem('试验', new Date().toLocaleTimeString())
      showStorage()
    },
    下一页: () => (location.href = next('下一页')),
    打不开的页面: () => (location.href = 'http://127.0.0.1:9/'),
  },
  下载: {
    很快: () => (location.href = '/static/apps/file?size=100000'),
    很慢: () => (location.href = '/static/apps/file?size=3000000&ms=8000'),
    在新标签页: () => open('/static/apps/file?size=100000'),
  },
  消息: {
    登录后打开: post({ type: 'openWin', url: `${location.origin}${next('登录后打开')}` }),
    上传文件: post({ type: 'FILE_UPLOADFILE', ...library }),
    上传文件夹: post({ type: 'FILE_UPLOADFOLDER', ...library }),
    上传拖入的文件: post({ type: 'DRAG_UPLOAD', ...library }),
    上传新版本: post({ type: 'UPLOAD_NEWVERSION', fileList: [file] }),
    下载文库文件: post({ type: 'FILE_DOWNLOAD', data: [file] }),
    交给客户端下载: () => korvane.downloadFile(file),
    今天的聊天: post({
      type: 'tolva_pc_leave_ai/today',
      data: { chatId: '2001', chatType: 'chat', webviewCode: 'c' },
    }),
    关闭总结: post({ type: 'tolva_pc_leave_ai/close' }),
    转到智能体: post({ type: 'switchToAgent', staffId: '8001', vltUserId: 'u1001' }),
    不认识的消息: post({ type: 'nothing' }),
  },
}

const main = document.querySelector('main')
for (const [name, actions] of Object.entries(groups)) {
  main.append(Object.assign(document.createElement('h2'), { textContent: name }))
  for (const [label, onclick] of Object.entries(actions)) {
    main.append(Object.assign(document.createElement('button'), { textContent: label, onclick }))
  }
}
const film = Object.assign(document.createElement('div'), { id: 'film', textContent: '点击铺满屏幕' })
film.onclick = () => (document.fullscreenElement ? document.exitFullscreen() : film.requestFullscreen())
main.append(film)

// Files that are dropped here are the page's: it hands them on with the button above.
addEventListener('dragover', event => event.preventDefault())
addEventListener('drop', event => {
  event.preventDefault()
  show('heard', `拖入 ${[...event.dataTransfer.types].join()} ${event.dataTransfer.files.length}`)
})
addEventListener('message', ({ data }) => show('heard', JSON.stringify(data)))
showStorage()
