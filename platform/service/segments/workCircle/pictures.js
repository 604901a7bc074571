// Pictures of a post: small while it is written, large when they are pressed.
{
  const most = 9

  /** What is pasted or dropped anywhere belongs to the post that is being written. */
  let take = () => {}
  const isWriting = () => Boolean(document.querySelector('dialog .pictures'))
  function bring(event) {
    const { files, types } = event.clipboardData ?? event.dataTransfer
    // text of a document brings its picture along
    if (!files.length || (types.includes('text/plain') && types.includes('text/html'))) return
    event.preventDefault()
    if (isWriting()) take([...files])
  }
  addEventListener('paste', bring)
  addEventListener('drop', bring)
  // without this the browser would leave the page and open the file
  addEventListener('dragover', event => event.dataTransfer.types.includes('Files') && event.preventDefault())

  /** A field of a form. */
  function picturesField({ name, label, value }) {
    let chosen = []
    const small = h('div', { class: 'pictures' })
    const input = h('input', { type: 'file', name, accept: 'image/*', multiple: true, change: choose })
    const more = h('label', { class: 'more', title: label }, input, icon('plus'))

    function set(list) {
      chosen = list
      const held = new DataTransfer()
      for (const { file } of chosen) held.items.add(file)
      input.files = held.files
      more.hidden = chosen.length >= most
      small.replaceChildren(...chosen.map(({ shown }) => shown), more)
    }
    const remove = one => set(chosen.filter(other => other !== one))
    function refuse(one) {
      remove(one)
      say(t('“{name}”不是可以显示的图片', one.file))
    }
    function entryOf(file) {
      const source = URL.createObjectURL(file)
      const one = { file }
      const picture = h('img', {
        src: source,
        alt: file.name,
        load: () => URL.revokeObjectURL(source),
        error: () => refuse(one),
      })
      const away = button('×', () => remove(one), { class: '', 'aria-label': t('移除{name}', file) })
      one.shown = h('span', null, picture, away)
      return one
    }
    function add(files) {
      if (chosen.length + files.length > most) say(t('最多添加 9 张图片'))
      set([...chosen, ...files.slice(0, most - chosen.length).map(entryOf)])
    }
    /** The browser puts what was chosen in the place of what was there. */
    function choose() {
      add([...input.files])
    }

    take = add
    add([...(value ?? [])])
    return h('div', { class: 'field', role: 'group', 'aria-label': label }, label, small)
  }

  function showLarge(pictures, start) {
    let at = start
    const picture = h('img', { alt: '' })
    function go(step) {
      at = (at + step + pictures.length) % pictures.length
      picture.src = pictures[at]
    }
    const dialog = h(
      'dialog',
      {
        class: 'large',
        'aria-label': t('查看图片'),
        click: ({ target }) => target === dialog && dialog.close(),
        close: () => dialog.remove(),
        keydown: ({ key }) => pictures.length > 1 && go({ ArrowLeft: -1, ArrowRight: 1 }[key] ?? 0),
      },
      picture,
      iconButton('x', t('关闭'), () => dialog.close()),
      pictures.length > 1 && iconButton('chevron-left', t('上一张'), () => go(-1)),
      pictures.length > 1 && iconButton('chevron-right', t('下一张'), () => go(1)),
    )
    go(0)
    document.body.append(dialog)
    dialog.showModal()
  }

  /** In a post. */
  const pictureGrid = pictures =>
    h(
      'div',
      { class: 'grid' },
      ...pictures.map((source, at) =>
        button([h('img', { src: source, alt: '', loading: 'lazy' })], () => showLarge(pictures, at), {
          class: '',
          'aria-label': t('查看图片'),
        }),
      ),
    )

  Object.assign(globalThis, { picturesField, pictureGrid })
}
