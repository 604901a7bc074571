// What a member changes in a document online: its paragraphs, its cells, or its text. Each editor is an element;
// `read` tells what stands there now, as the service wants to hear it, and `write` puts it there again. `merge` puts it
// into a newer version, by what was `given` before, and tells whether something stands there twice.
{
  const blocks = 'p, h1, h2, h3, h4, h5, h6'

  /** Only words come in: looks would not be kept. */
  const asText = {
    paste(event) {
      event.preventDefault()
      document.execCommand('insertText', false, event.clipboardData.getData('text/plain'))
    },
    beforeinput: event => event.inputType.startsWith('format') && event.preventDefault(),
  }

  function paragraphs(sheet) {
    document.execCommand('defaultParagraphSeparator', false, 'p')
    sheet.contentEditable = 'true'
    for (const [name, act] of Object.entries(asText)) sheet.addEventListener(name, act)
    for (const title of sheet.querySelectorAll('h1, h2')) title.dataset.hint = t('标题')
    const written = () => [...sheet.querySelectorAll(blocks)].filter(block => block.isContentEditable)
    function read() {
      let at = 0
      return {
        changes: {
          // a new one has no number, or that of the one it grew from; what was moved belongs to what stands before it
          paragraphs: written().map(block => {
            at = Math.max(at, Number(block.dataset.at ?? at))
            return { at, text: block.innerText.replace(/\n$/, '') }
          }),
        },
      }
    }
    function write({ changes }) {
      const known = new Map(written().map(block => [Number(block.dataset.at), block]))
      let last
      for (const { at, text } of changes.paragraphs) {
        const own = known.get(at)
        known.delete(at)
        const block = own ?? last.cloneNode()
        if (!own) last.after(block)
        if (block.innerText !== text) block.innerText = text
        last = block
      }
      for (const gone of known.values()) gone.remove()
    }
    function merge({ given, written: own }) {
      const textsOf = state => state?.changes.paragraphs.map(({ text }) => text)
      const theirs = read()
      const merged = mergeLines(textsOf(given), textsOf(own), textsOf(theirs))
      const { paragraphs: known } = theirs.changes
      write({ changes: { paragraphs: merged.map(({ text, at }) => ({ text, at: known[at].at })) } })
      written().forEach((block, at) => block.classList.toggle('double', merged[at].isDouble))
      return merged.some(({ isDouble }) => isDouble)
    }
    return { element: h('main', null, box(sheet)), read, write, merge }
  }

  const letterOf = column =>
    (column > 25 ? letterOf(Math.floor(column / 26) - 1) : '') + String.fromCharCode(65 + (column % 26))

  /** Enter leads to the cell below. */
  function leave(event) {
    if (event.key !== 'Enter' || event.isComposing) return
    event.preventDefault()
    const { cellIndex, parentElement } = event.target
    const below = parentElement.nextElementSibling?.cells[cellIndex]
    below?.focus()
    // what is typed there takes the place of what stands there
    if (below) getSelection().selectAllChildren(below)
  }

  const newCell = text => h('td', { contenteditable: 'plaintext-only', keydown: leave }, text ?? '')

  /** With room for more than there is. */
  function grid(rows) {
    const columns = Math.max(8, ...rows.map(row => row.length + 1))
    const places = Array.from({ length: columns }, (_, column) => column)
    const lines = Array.from({ length: Math.max(20, rows.length + 5) }, (_, row) =>
      h('tr', null, h('th', null, row + 1), ...places.map(column => newCell(rows[row]?.[column]))),
    )
    const head = h('tr', null, h('th', null), ...places.map(column => h('th', null, letterOf(column))))
    return h('table', { class: 'grid' }, head, ...lines)
  }

  /** A newer version can have fewer of them. */
  function cellAt(table, row, column) {
    while (!table.rows[row + 1]) table.append(h('tr', null, h('th', null, table.rows.length)))
    const line = table.rows[row + 1]
    while (!line.cells[column + 1]) line.append(newCell())
    return line.cells[column + 1]
  }

  function cells(text) {
    const sheets = sheetsIn(text).map(({ name, rows }) => ({ name, rows, table: grid(rows) }))
    const changed = ({ rows, table }, sheet) =>
      [...table.rows].slice(1).flatMap((line, row) =>
        [...line.cells].slice(1).flatMap((cell, column) => {
          const [now, was] = [cell.textContent, rows[row]?.[column] ?? ''].map(text => text.trim())
          return now === was ? [] : { sheet, row, column, text: now, was }
        }),
      )
    /** Whoever changed a cell alone is right. */
    function merge({ given, written }) {
      let isDouble = false
      for (const { sheet, row, column, text, was } of written.changes.cells) {
        const isSame = one => one.sheet === sheet && one.row === row && one.column === column
        const known = given?.changes.cells.find(isSame)?.text ?? was ?? ''
        const cell = cellAt((sheets[sheet] ?? sheets.at(-1)).table, row, column)
        const theirs = cell.textContent.trim()
        if (theirs === text || text === known) continue
        const isBoth = theirs !== known && Boolean(theirs && text)
        if (isBoth) cell.textContent = `${theirs} / ${text}`
        // what one has emptied and the other written is there
        else if (text || theirs === known) cell.textContent = text
        cell.classList.toggle('double', isBoth)
        isDouble ||= isBoth
      }
      return isDouble
    }
    const shown = sheets.map(({ name, table }) => [
      name && h('h2', null, name),
      h('div', { class: 'box' }, table),
    ])
    return {
      element: h('main', { class: 'cells' }, ...shown.flat()),
      read: () => ({ changes: { cells: sheets.flatMap(changed) } }),
      write({ changes }) {
        for (const { sheet, row, column, text } of changes.cells)
          cellAt(sheets[sheet].table, row, column).textContent = text
      },
      merge,
    }
  }

  function plain(given, name) {
    const element = h('textarea', { class: 'sheet', 'aria-label': name })
    element.value = given
    function merge({ given: known, written }) {
      const [before, own, theirs] = [known?.text, written.text, element.value].map(text => text?.split('\n'))
      const lines = mergeLines(before, own, theirs)
      element.value = lines.map(({ text }) => text).join('\n')
      const first = lines.findIndex(({ isDouble }) => isDouble)
      if (first < 0) return false
      const count = lines.slice(first).findIndex(({ isDouble }) => !isDouble)
      const lengthOf = part => part.reduce((sum, { text }) => sum + text.length + 1, 0)
      const start = lengthOf(lines.slice(0, first))
      const end = start + lengthOf(lines.slice(first, count < 0 ? undefined : first + count)) - 1
      element.focus()
      element.setSelectionRange(start, end)
      return true
    }
    return {
      element,
      read: () => ({ text: element.value }),
      write: ({ text }) => (element.value = text),
      merge,
    }
  }

  /** Each sheet of a table, as the service writes it. */
  const sheetsIn = text =>
    text.split('\n\f').map((sheet, at) => {
      const lines = sheet.split('\n')
      return { name: at ? lines.shift() : '', rows: lines.map(line => line.split('\t')) }
    })

  Object.assign(globalThis, { sheetsIn, editors: { paragraphs, cells, plain } })
}
