// The document library. The client hands it the disk: the page says what is wanted, the client does it.
;(() => {
  const service = '/sorrel-ec-file'
  const [route = '', search = ''] = location.hash.replace(/^#\/?/, '').split('?')
  const parameters = new URLSearchParams(search)
  const tell = message => globalThis.korvane?.sendToWindow(message)

  const button = (text, click, kind = 'fs-btn') => h('button', { class: kind, click }, text)
  const show = (...parts) => document.body.replaceChildren(...parts)

  async function ask(path, body) {
    const options = body && {
      method: 'POST',
      headers: { 'Content-Type': 'application/json' },
      body: JSON.stringify(body),
    }
    const reply = await (await fetch(service + path, options)).json()
    if (reply.code) throw new Error(reply.message)
    return reply.data
  }

  /** Folders from the library down to the one that is shown. The first one is the library itself. */
  let path = []
  const place = () => {
    const [library] = path
    const folder = path.at(-1)
    return {
      dirId: folder === library ? '0' : folder.fid,
      groupId: library.groupId,
      dataFrom: library.dataFrom,
      ytenantId: library.tenant,
      navigation: path.map(({ title }) => ({ title })),
    }
  }
  /** The shown folder as one that the client is to remember. The top one goes by its library. */
  const target = () => {
    const { dirId, groupId, dataFrom } = place()
    const navigation = path.map(({ title }) => title)
    return { targetBid: dirId, targetDataFrom: dataFrom, targetYorgId: groupId, navigation }
  }
  const nameOf = ({ title, fileExt }) => (fileExt ? `${title}.${fileExt}` : title)
  const sizeOf = bytes =>
    bytes < 1024 ** 2 ? `${Math.ceil(bytes / 1024)} KB` : `${(bytes / 1024 ** 2).toFixed(1)} MB`

  function open(...folders) {
    path = folders
    void draw().catch(fail)
  }
  const fail = ({ message }) =>
    show(
      h(
        'p',
        { class: 'empty' },
        `${message} `,
        button('重新加载', () => void draw().catch(fail), 'link'),
      ),
    )

  async function rows() {
    if (!path.length) {
      const libraries = await ask('/zul-wh/file/libraries')
      return libraries.map(library =>
        h(
          'button',
          { class: 'row', click: () => open(library) },
          h('span', { class: 'name' }, library.title),
        ),
      )
    }
    const { dirId, groupId, dataFrom, navigation, ytenantId } = place()
    const query = new URLSearchParams({ parentId: dirId, groupId, fileFrom: dataFrom, count: 1000, sort: 1 })
    const { list } = await ask(`/rest/v3/pc/group/file/list?${query}`)
    return list.map(entry => {
      const isFolder = entry.dataType === 2
      const { fid, fileExt, title } = entry
      const item = { ...entry, fileName: title, fileSize: entry.size, ytenantId }
      const enter = () => open(...path, entry)
      const read = () => ((location.hash = `#/fileDetail?fid=${fid}`), location.reload())
      return h(
        'div',
        { class: 'row' },
        button(nameOf(entry), isFolder ? enter : read, 'name'),
        h(
          'span',
          { class: 'note' },
          `${entry.userName}${isFolder ? '' : ` · ${sizeOf(entry.longFileSize)}`}`,
        ),
        !isChoosing &&
          button('下载', () => tell({ type: 'FILE_DOWNLOAD', data: [item], navigation }), 'link'),
        !isChoosing &&
          !isFolder &&
          button(
            '上传新版本',
            () => tell({ type: 'UPLOAD_NEWVERSION', fileList: [{ ...place(), ...item, fileExt }] }),
            'link',
          ),
      )
    })
  }

  const isChoosing = route === 'switchSaveLibrary'

  function tools() {
    if (isChoosing) {
      const { groupId } = place()
      const data = { ...target(), targetGroupId: groupId }
      return [button('确定', () => tell({ type: 'confirm', data }), 'fs-btn theme-btn')]
    }
    return [
      button('上传文件', () => tell({ type: 'FILE_UPLOADFILE', ...place() })),
      button('上传文件夹', () => tell({ type: 'FILE_UPLOADFOLDER', ...place() })),
      button('同步设置', () => tell({ type: 'OPEN_SYNC_SETTING', data: target() })),
    ]
  }

  async function draw() {
    const list = await rows()
    const crumbs = path.map((folder, index) =>
      button(folder.title, () => open(...path.slice(0, index + 1)), ''),
    )
    show(
      h(
        'header',
        { class: 'bar' },
        h(
          'nav',
          { class: 'path' },
          button('文库', () => open(), ''),
          ...crumbs.flatMap(crumb => ['›', crumb]),
        ),
        ...(path.length ? tools() : []),
      ),
      h('main', { class: 'rows' }, ...(list.length ? list : [h('p', { class: 'empty' }, '暂无文件')])),
    )
  }

  /** A file by itself: to read, or to change. */
  async function drawFile(fid, isEditing) {
    const [{ path: address }] = Object.values(await ask('/rest/pc/doc/info', [fid]))[0]
    const { fileName, fileExt } = Object.values(await ask(`/rest/pc/doc/detail?fids=${fid}`))[0]
    const name = nameOf({ title: fileName, fileExt })
    const bar = tool => h('header', { class: 'bar' }, h('span', { class: 'path' }, name), tool)
    const source = new URL(address).pathname
    if (/^(png|jpe?g|gif|webp|bmp)$/i.test(fileExt)) {
      return show(bar(), h('img', { class: 'picture', src: source, alt: name }))
    }
    const content = await (await fetch(source)).text()
    // archives and the like are no reading matter
    if (content.includes('\0')) return show(bar(), h('p', { class: 'empty' }, '该文件类型暂不支持在线预览'))
    const text = h('textarea', { readOnly: !isEditing, 'aria-label': fileName })
    text.value = content
    async function save() {
      const form = new FormData()
      form.append('file', new Blob([text.value]), name)
      const stored = await (
        await fetch('/ombra-apcom-file/rest/pc/file/upload', { method: 'POST', body: form })
      ).json()
      await ask('/rest/pc/doc/bind', { fid, fileInfoDTO: { fileId: stored.data.id } })
    }
    show(bar(isEditing && button('保存', () => void save().catch(fail))), text)
  }

  addEventListener('message', ({ data }) => {
    if (data?.type === 'REFRESH_FILES' && path.length) void draw().catch(fail)
  })

  const fid = parameters.get('fid') ?? route.split(/[/&]/)[2]
  if (route === 'libraryShareLink') {
    const link = `${location.origin}${location.pathname}#/fileDetail?fid=${fid}`
    show(
      h('header', { class: 'bar' }, h('span', { class: 'path' }, '分享链接')),
      h('p', { class: 'empty' }, link),
    )
  } else if (parameters.get('open')) {
    void ask(`/zul-wh/file/folders?fid=${parameters.get('open')}`)
      .then(folders => open(...folders))
      .catch(fail)
  } else if (fid) void drawFile(fid, route.startsWith('fileEdit')).catch(fail)
  else open()
})()
