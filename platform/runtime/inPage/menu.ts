/*
 * Draws a context menu in the shell's layer and answers the caller with what was picked. Each call
 * lays a backdrop over the window and builds the list on it; a submenu is one more list on the
 * same backdrop, built by the same function. Every way out, be it a pick, Escape, a press beside
 * the list, a newer menu or the window losing focus, runs the one choose callback, which removes
 * the backdrop, restores the focus and settles the promise.
 */
import { layer } from '#runtime/inPage/layer'
import type { Port } from '#runtime/inPage/port'

interface Item {
  id?: string
  label?: string
  type?: 'normal' | 'separator' | 'checkbox' | 'submenu'
  checked?: boolean
  enabled?: boolean
  submenu?: Item[]
  key?: string
}

/** Looks like the client's own menus where its theme is there, and stands alone where it is not. */
const style = `
  .back { position: absolute; inset: 0; pointer-events: auto; z-index: 2147483000 }
  ul { position: absolute; box-sizing: border-box; min-width: 140px; max-width: 320px; max-height: 100%; margin: 0;
    padding: 4px; overflow: auto; list-style: none; border-radius: 8px; background: var(--fs-bg-pane, #fff);
    color: var(--fs-text-1, #1d2129); font: 13px/20px var(--fs-font, system-ui, sans-serif); outline: none;
    box-shadow: 0 0 0 1px rgb(29 33 41 / 20%), 0 4px 16px rgb(29 33 41 / 12%) }
  li { display: flex; gap: 8px; align-items: center; height: 28px; padding: 0 10px; border-radius: 4px;
    white-space: nowrap; cursor: default; user-select: none }
  li span { flex: 1; overflow: hidden; text-overflow: ellipsis }
  li small { color: var(--fs-text-3, #636a78); font-size: 12px }
  li.on { background: var(--fs-selected, rgb(29 33 41 / 9%)) }
  li.off { color: var(--fs-text-4, #a3a9b5) }
  hr { margin: 4px 6px; border: 0; border-top: 1px solid var(--fs-line, #e6e8ec) }`

/** Menus of the shell: the browser offers none of its own for such windows. */
export function offerMenus(port: Port) {
  let dismiss = () => {}
  port.offer({
    async popUpMenu(items: Item[], at: { x: number; y: number }) {
      const root = await layer()
      return new Promise<string | undefined>(done => {
        // Before the focus is noted: closing an earlier menu gives the focus back to the page, and
        // that element is the one to return to. The earlier call is answered with undefined.
        dismiss()
        const before = document.activeElement
        const back = document.createElement('div')
        back.className = 'back'
        const sheet = document.createElement('style')
        sheet.textContent = style
        back.append(sheet)
        dismiss = () => choose()
        const choose = (id?: string) => {
          // From here on a blur of the window finds no menu to close, and does not move the focus
          // again.
          dismiss = () => {}
          back.remove()
          if (before instanceof HTMLElement) before.focus()
          done(id)
        }
        // Presses on a row bubble up to here as well, hence the look at the target.
        back.addEventListener('pointerdown', event => event.target === back && choose())
        back.addEventListener('contextmenu', event => {
          event.preventDefault()
          event.stopPropagation()
        })
        // The backdrop has to be in the document first, as open measures the list and focuses it.
        root.append(back)
        open(back, items, at, choose)
      })
    },
  })
  addEventListener('blur', () => dismiss())
}

/**
 * Fills one list, places it at the given point and returns it, so that the list above can remove
 * it again. Rows and the current index belong to this list alone.
 */
function open(back: HTMLElement, items: Item[], at: { x: number; y: number }, choose: (id?: string) => void) {
  const list = document.createElement('ul')
  list.tabIndex = -1
  const rows: { row: HTMLElement; item: Item }[] = []
  let current = -1
  let child: HTMLElement | undefined

  const select = (index: number) => {
    current = index
    rows.forEach(({ row }, at) => row.classList.toggle('on', at === index))
  }
  const openChild = () => {
    child?.remove()
    child = undefined
    const { row, item } = rows[current] ?? {}
    if (!row || !item?.submenu) return
    const { right, top } = row.getBoundingClientRect()
    // The 4 px are the list's own padding; without them the first row would sit lower than the row
    // it belongs to.
    child = open(back, item.submenu, { x: right, y: top - 4 }, choose)
  }
  // An item without an id is answered by its label. With no row selected, Enter does nothing.
  const activate = () => {
    const item = rows[current]?.item
    if (item?.submenu) openChild()
    else if (item) choose(item.id ?? item.label)
  }

  for (const item of items) {
    if (item.type === 'separator') {
      list.append(document.createElement('hr'))
      continue
    }
    const row = document.createElement('li')
    const label = document.createElement('span')
    const key = document.createElement('small')
    label.textContent = `${item.checked ? '✓ ' : ''}${item.label ?? ''}`
    key.textContent = item.submenu ? '›' : (item.key ?? '')
    row.append(label, key)
    list.append(row)
    // A disabled row is shown but gets no index and no listeners, so arrow keys pass over it and a
    // click has no effect.
    if (item.enabled === false) {
      row.className = 'off'
      continue
    }
    const index = rows.push({ row, item }) - 1
    row.addEventListener('pointerenter', () => {
      select(index)
      openChild()
    })
    row.addEventListener('click', activate)
  }

  list.addEventListener('keydown', event => {
    const step = { ArrowDown: 1, ArrowUp: -1 }[event.key]
    // With 3 rows and none selected, down gives (-1 + 1 + 3) % 3 = 0 and up gives (0 - 1 + 3) % 3
    // = 2. From the last row, down gives 6 % 3 = 0.
    if (step) select((Math.max(current, step > 0 ? -1 : 0) + step + rows.length) % rows.length)
    else if (event.key === 'Enter' || event.key === 'ArrowRight') activate()
    else if (event.key === 'Escape') choose()
    event.preventDefault()
    event.stopPropagation()
  })
  back.append(list)
  const { width, height } = list.getBoundingClientRect()
  // Keeps the list inside the window: 200 px wide at x 700 in a window of 800, it moves to 600. A
  // list larger than the window starts at 0, so its beginning stays in reach.
  list.style.left = `${Math.max(0, Math.min(at.x, innerWidth - width))}px`
  list.style.top = `${Math.max(0, Math.min(at.y, innerHeight - height))}px`
  list.focus()
  return list
}
