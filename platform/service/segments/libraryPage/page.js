// The document library. The client hands it the disk: the page says what is wanted, the client does it.
{
  const service = '/sorrel-ec-file'
  const [route = '', search = ''] = location.hash.replace(/^#\/?/, '').split('?')
  const parameters = new URLSearchParams(search)
  const isChoosing = route === 'switchSaveLibrary'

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
  /** What is sought in the shown folder and below it. */
  let keyword = ''
  const open = (...folders) => {
    path = folders
    keyword = ''
    // the address tells whether the page shows its beginning
    if (!isChoosing)
      history.replaceState({ path }, '', path.length ? '#/folder' : location.pathname + location.search)
    return refresh()
  }

  function load() {
    if (!path.length) return ask(`${service}/zul-wh/file/libraries`)
    const { dirId, groupId, dataFrom } = place()
    if (keyword) return seek({ parentId: dirId, groupId, keyword })
    const query = new URLSearchParams({ parentId: dirId, groupId, fileFrom: dataFrom, count: 1000, sort: 1 })
    return ask(`${service}/rest/v3/pc/group/file/list?${query}`).then(({ list }) => list)
  }

  /** The first hits come whole, of the others the ids alone. */
  async function seek(query) {
    const { list } = await ask(`${service}/rest/v3/pc/search/group?${new URLSearchParams(query)}`)
    const fidList = list.filter(({ creator }) => !creator).map(({ fid }) => fid)
    const others = fidList.length
      ? await ask(`${service}/rest/v3/pc/search/group/next`, { fidList })
      : { list: [] }
    const whole = list.slice(0, list.length - fidList.length)
    return [...whole.map(row => ({ ...row, title: row.title.replace(/<\/?em>/g, '') })), ...others.list]
  }
  /** The field stays as it is: somebody types there. */
  async function find({ target: field, isComposing }) {
    if (isComposing) return
    keyword = field.value.trim()
    const own = keyword
    const found = await load().catch(({ message }) => say(message))
    if (found && own === keyword && field.isConnected) document.querySelector('main').replaceWith(list(found))
  }
  const searchField = () =>
    h('input', {
      type: 'search',
      class: 'search',
      id: 'search',
      placeholder: t('搜索'),
      'aria-label': t('搜索'),
      value: keyword,
      input: find,
      compositionend: find,
    })

  const pictureOf = ({ dataType, fileExt }) => {
    const kind = dataType === 2 ? 'folder' : fileExt || 'file'
    return h('img', { class: 'kind', src: `/static/kinds/${encodeURIComponent(kind)}.svg`, alt: '' })
  }

  const libraryRow = library =>
    h(
      'button',
      { class: 'row', click: () => open(library) },
      icon(library.dataFrom === 1 ? 'user' : 'users'),
      h('span', { class: 'wide line' }, library.title),
    )

  const rename = ({ fid, title }) =>
    openForm({
      title: t('重命名'),
      key: `rename ${fid}`,
      fields: [
        { name: 'name', label: t('名称'), value: title, required: true, maxlength: 100, autofocus: true },
      ],
      async submit({ name }) {
        await ask(`${service}/zul-wh/file/rename`, { fid, name })
        await refresh()
      },
    })
  function remove(entry) {
    const title = nameOf(entry)
    const text = entry.dataType === 2 ? t('其中的文件也会被删除。') : t('删除后无法恢复。')
    confirmed(t('确认要删除“{title}”吗？', { title }), text, t('删除'), async () => {
      await ask(`${service}/zul-wh/file/remove`, { fid: entry.fid })
      await refresh()
    })
  }
  /** From which right on. */
  const [mayChange, mayManage] = [19, 20]

  /** As the client wants to hear of it. */
  const itemOf = entry => ({
    ...entry,
    fileName: entry.title,
    fileSize: entry.size,
    ytenantId: path[0].tenant,
  })
  const downloadOf = entry => ({
    type: 'FILE_DOWNLOAD',
    data: [itemOf(entry)],
    navigation: place().navigation,
  })

  function fileRow(entry) {
    const { fid, fileExt, userName, longFileSize, updateTime } = entry
    const isFolder = entry.dataType === 2
    const download = downloadOf(entry)
    const enter = () => (isFolder ? open(...path, entry) : read(fid, download))
    // of a hit, how to come there from the folder that is shown
    const way = entry.folders.slice(path.length - 1).join(' / ')
    const about = [way, userName, !isFolder && sizeOf(longFileSize), moment(updateTime * 1000)].filter(
      Boolean,
    )
    const newVersion = () =>
      tell({ type: 'UPLOAD_NEWVERSION', fileList: [{ ...place(), ...itemOf(entry), fileExt }] })
    return h(
      'div',
      { class: 'row opens' },
      pictureOf(entry),
      button(nameOf(entry), enter, { class: 'wide line' }),
      draftOf(fid, path[0].member) && h('span', { class: 'tag' }, t('未保存')),
      h('span', { class: 'note' }, about.join(' · ')),
      !isChoosing && link(t('下载'), () => tell(download)),
      !isChoosing && !isFolder && entry.role >= mayChange && link(t('上传新版本'), newVersion),
      !isChoosing && entry.role >= mayChange && link(t('重命名'), () => rename(entry)),
      !isChoosing && entry.role >= mayManage && link(t('删除'), () => remove(entry)),
    )
  }

  const newFolder = () =>
    openForm({
      title: t('新建文件夹'),
      fields: [{ name: 'name', label: t('名称'), required: true, maxlength: 100, autofocus: true }],
      async submit(values) {
        const { dirId, groupId } = place()
        await ask(`${service}/rest/v3/pc/file/folder/create`, { ...values, bid: dirId, groupId })
        await refresh()
      },
    })

  const newDocument = () =>
    openForm({
      title: t('新建文档'),
      fields: [
        {
          name: 'templateId',
          label: t('类型'),
          kind: 'select',
          options: [
            ['1', t('文字文档')],
            ['2', t('表格文档')],
            ['3', t('演示文档')],
          ],
          value: '1',
        },
        { name: 'fileName', label: t('名称'), required: true, maxlength: 100, autofocus: true },
      ],
      async submit(values) {
        const { dirId, groupId } = place()
        const made = { ...values, bid: dirId, groupId }
        const { fid } = await ask(`${service}/rest/v3/pc/file/createNewFile`, made)
        keyword = ''
        const entry = (await load()).find(one => one.fid === fid)
        read(fid, downloadOf(entry), 'fileEdit')
      },
    })

  function tools() {
    if (!path.length) return []
    const make = button(t('新建文件夹'), newFolder)
    if (isChoosing) {
      const data = { ...target(), targetGroupId: path[0].groupId }
      return [make, mainButton(t('确定'), () => tell({ type: 'confirm', data }))]
    }
    return [
      searchField(),
      make,
      button(t('新建文档'), newDocument),
      isInClient && button(t('同步设置'), () => tell({ type: 'OPEN_SYNC_SETTING', data: target() })),
      isInClient && button(t('上传文件夹'), () => tell({ type: 'FILE_UPLOADFOLDER', ...place() })),
      isInClient && mainButton(t('上传文件'), () => tell({ type: 'FILE_UPLOADFILE', ...place() })),
    ]
  }

  function list(entries) {
    const rows = entries.map(path.length ? fileRow : libraryRow)
    const nothing = keyword ? t('没有找到相关文件') : t('暂无文件')
    return h('main', null, box(...(rows.length ? rows : [empty(nothing)])))
  }

  function draw(entries) {
    const crumbs = [{ title: t('文库') }, ...path].map(({ title }, index) =>
      h(
        'button',
        { type: 'button', class: 'crumb', title, click: () => open(...path.slice(0, index)) },
        title,
      ),
    )
    return [bar(h('nav', { class: 'wide path' }, ...crumbs), ...tools()), list(entries)]
  }

  /** A file by itself: to read, or to change. */
  async function drawFile(fid, isEditing) {
    const { fileName, fileExt } = Object.values(await ask(`${service}/rest/pc/doc/detail?fids=${fid}`))[0]
    const name = nameOf({ title: fileName, fileExt })
    const download = history.state?.download
    const back = download && iconButton('arrow-left', t('返回'), () => history.back())
    const save = download && button(t('下载'), () => tell(download))
    function place(tool, ...content) {
      document.querySelectorAll('body > :is(header, main, textarea, .hint)').forEach(part => part.remove())
      document.body.prepend(h('header', { class: 'bar' }, back, h('h1', null, name), save, tool), ...content)
    }
    const isPdf = /^pdf$/i.test(fileExt)
    if (isPdf || /^(png|jpe?g|gif|webp|bmp)$/i.test(fileExt)) {
      const [{ path: source }] = Object.values(await ask(`${service}/rest/pc/doc/info`, [fid]))[0]
      const { pathname } = new URL(source)
      if (isPdf) {
        // whatever the sender has called it: nothing but a PDF is shown
        const pdf = new Blob([await (await fetch(pathname)).blob()], { type: 'application/pdf' })
        const src = `${URL.createObjectURL(pdf)}#toolbar=0&navpanes=0&view=FitH`
        return place(null, h('iframe', { class: 'sheet', src, title: name }))
      }
      return place(null, h('main', { class: 'picture' }, h('img', { src: pathname, alt: name })))
    }
    const written = await ask(`${service}/zul-wh/file/text?fid=${fid}`)
    const { text: content, markup, version, member, mayChange: isOffered } = written
    // archives and the like are no reading matter
    if (content === undefined) return place(null, h('main', null, empty(t('该文件类型暂不支持在线预览'))))
    const [isTable, isMarked] = [/^xlsx$/i.test(fileExt), /^(md|markdown)$/i.test(fileExt)]
    const sheet = markup !== undefined && h('article', { class: 'markdown' })
    // made by the service, which takes the file's own markup for text
    if (sheet) sheet.innerHTML = markup
    if (isEditing) {
      hold()
      const { paragraphs, cells, plain } = editors
      const editor = isTable ? cells(content) : sheet && !isMarked ? paragraphs(sheet) : plain(content, name)
      const known = document.querySelector('main, textarea')
      const goOn = known && placeIn(known)
      place(keep([fid, member], version, editor), editor.element)
      // by then his text is in it
      return goOn && queueMicrotask(() => goOn(editor.element))
    }
    const isLeft = Boolean(draftOf(fid, member))
    const write = () => {
      history.pushState(history.state, '', `#/fileEdit?fid=${fid}`)
      location.reload()
    }
    const edit = (isLeft || isOffered) && button(isLeft ? t('继续编辑') : t('在线编辑'), write)
    if (isLeft) say(t('您上次写的内容还没有保存'))
    if (sheet) return place(edit, h('main', null, box(sheet)))
    if (!isTable)
      return place(edit, h('textarea', { class: 'sheet', readOnly: true, 'aria-label': name }, content))
    const tables = sheetsIn(content).map(({ name: title, rows: [columns, ...rows] }) => [
      title && h('h2', null, title),
      box(table({ columns, rows })),
    ])
    place(edit, h('main', null, ...tables.flat()))
  }

  const draftKey = (fid, member) => `draft ${member} ${fid}`
  /** What was written and not stored: into which version, and what was `given` there. */
  const draftOf = (...whose) => JSON.parse(localStorage.getItem(draftKey(...whose)))

  /** It lies in no library. */
  const isSent = version => version.startsWith('sent ')

  /** Somebody else has stored the document first. */
  const overtaken = 409

  /** Puts aside what the open editor holds. */
  let hold = () => {}
  addEventListener('pagehide', () => hold())

  /** Where somebody writes: there he goes on when the document was drawn anew. */
  function placeIn(editor) {
    const { scrollTop, selectionStart, selectionEnd } = editor
    const { anchorNode, anchorOffset } = getSelection()
    const isWriting = editor.contains(document.activeElement)
    const path = []
    if (isWriting && editor.contains(anchorNode))
      for (let node = anchorNode; node !== editor; node = node.parentNode)
        path.unshift([...node.parentNode.childNodes].indexOf(node))
    return drawn => {
      if (isWriting && drawn.matches('textarea')) {
        drawn.focus()
        drawn.setSelectionRange(selectionStart, selectionEnd)
      } else if (path.length) {
        const node = path.reduce((parent, at) => parent.childNodes[at] ?? parent, drawn)
        ;(node.closest ? node : node.parentElement).closest('[contenteditable]')?.focus()
        getSelection().collapse(node, Math.min(anchorOffset, node.length ?? node.childNodes.length))
      }
      drawn.scrollTop = scrollTop
    }
  }

  /** The button that stores what was written. Whoever leaves without it finds that again, in the newest version. */
  function keep(whose, version, { element, read, write, merge }) {
    const [fid] = whose
    const draft = draftKey(...whose)
    let given
    let waiting
    /** Somewhere stand two texts, of which one is to be chosen. */
    let isDouble = false
    const isChanged = () => JSON.stringify(read()) !== JSON.stringify(given)
    hold = () => {
      clearTimeout(waiting)
      if (!isChanged()) return localStorage.removeItem(draft)
      localStorage.setItem(draft, JSON.stringify({ version, given, written: read(), isDouble }))
    }
    function restore(left) {
      const isNewest = left.version === version
      if (isNewest) write(left.written)
      isDouble = (!isNewest && merge(left)) || left.isDouble
      hold()
      if (isDouble) {
        const hint = t('有人同时改了同一处，两种写法都在，请核对后保存')
        element.before(h('p', { class: 'hint', role: 'status' }, hint))
      } else if (isNewest) say(t('已恢复上次没有保存的内容'))
      else if (isChanged()) say(t('文档已有新的修改，您写的内容已放入其中，请保存'))
    }
    // the editor stands a moment later
    queueMicrotask(() => {
      given = read()
      const left = draftOf(...whose)
      if (left) restore(left)
      // its library has lost it: what was written can be copied
      if (left && isSent(version) && !isSent(left.version)) {
        ;({ version } = left)
        hold()
        say(t('文件不存在'))
      }
    })
    element.addEventListener('input', () => {
      clearTimeout(waiting)
      waiting = setTimeout(hold, 300)
    })
    async function store() {
      if (!isChanged()) return say(t('已保存'))
      const sent = read()
      const isStored = await ask(`${service}/zul-wh/file/text`, { fid, version, ...sent }).then(
        () => true,
        error => {
          if (error.code !== overtaken) throw error
        },
      )
      // what is typed from here on is new
      if (isStored) given = sent
      await drawFile(fid, true)
      if (isStored || !draftOf(...whose)) say(t('已保存'))
    }
    const done = mainButton(t('保存'), store)
    globalThis.onkeydown = event => {
      if (event.key !== 's' || !(event.ctrlKey || event.metaKey)) return
      event.preventDefault()
      done.click()
    }
    return done
  }

  /** The way back leads to the folder, as it stands there. */
  function read(fid, download, way = 'fileDetail') {
    history.replaceState({ path, keyword }, '')
    history.pushState({ download }, '', `#/${way}?fid=${fid}`)
    location.reload()
  }
  addEventListener('hashchange', () => location.reload())
  if (isChoosing || route === 'libraryShareLink') onEscape(() => tell({ type: 'close' }))

  let refresh = () => {}
  const start = () => (refresh = show(load, draw))
  const fail = ({ message }) => document.body.prepend(h('main', null, empty(message)))

  hear({ REFRESH_FILES: () => path.length && refresh() })

  const fid = parameters.get('fid') ?? route.split(/[/&]/)[2]
  if (history.state?.path) {
    ;({ path, keyword = '' } = history.state)
    start()
  } else if (route === 'libraryShareLink') {
    const link = `${location.origin}${location.pathname}#/fileDetail?fid=${fid}`
    const copy = mainButton(t('复制链接'), async () => {
      await navigator.clipboard.writeText(link)
      say(t('已复制'))
    })
    document.body.prepend(bar(t('分享链接'), copy), h('main', null, box(h('p', { class: 'text' }, link))))
  } else if (route.startsWith('company/')) {
    // the library of one group
    void ask(`${service}/zul-wh/file/libraries`)
      .then(libraries => {
        path = libraries.filter(({ groupId }) => groupId === fid)
        start()
      })
      .catch(fail)
  } else if (parameters.get('open')) {
    void ask(`${service}/zul-wh/file/folders?fid=${parameters.get('open')}`)
      .then(folders => {
        path = folders
        start()
      })
      .catch(fail)
  } else if (fid) void drawFile(fid, route.startsWith('fileEdit')).catch(fail)
  else start()
}
