import { fileURLToPath, pathToFileURL } from 'node:url'
import type { XEvent } from 'x11'
import type { XServer } from '#runtime/desktop/linux/xserver'
import type { Clipboard } from '#runtime/types'

/** How long another program may take to hand over a part of what it copied. */
const patience = 2000
/** What fits into one request. */
const partSize = 240_000
type Target = Extract<keyof XServer['atoms'], `${string}/${string}` | 'UTF8_STRING'>

/** Lists of addresses begin with a comment or with what was done to the files. */
const pathsOf = (list: string) =>
  list
    .split(/\r?\n/)
    .filter(line => line.startsWith('file:'))
    .map(line => fileURLToPath(line))

/** Every form in which the content is handed out. */
function formsOf({ text, html, image, files }: Parameters<Clipboard['write']>[0]) {
  const forms = new Map<Target, Buffer>()
  const addresses = files?.map(file => pathToFileURL(file).href)
  const plain = text ?? files?.join('\n')
  if (plain !== undefined) {
    for (const target of ['UTF8_STRING', 'text/plain;charset=utf-8', 'text/plain'] as const) {
      forms.set(target, Buffer.from(plain))
    }
  }
  if (html !== undefined) forms.set('text/html', Buffer.from(html))
  if (image) forms.set('image/png', Buffer.from(image))
  if (addresses) {
    forms.set('text/uri-list', Buffer.from(addresses.map(address => `${address}\r\n`).join('')))
    forms.set('x-special/gnome-copied-files', Buffer.from(['copy', ...addresses].join('\n')))
  }
  return forms
}

/**
 * The desktop's clipboard: whoever copied last owns it, and hands its content to each program that asks. Large
 * content goes over in parts, each waiting for the reader to take the one before.
 */
export function createClipboard(x: XServer): Clipboard {
  const { atoms, client, own } = x
  let forms = new Map<number, Buffer>()

  x.on(own, event => {
    if (event.name === 'SelectionRequest') void answer(event).catch(() => {})
    if (event.name === 'SelectionClear') void forget().catch(() => {})
  })

  const owner = () => x.ask<number>(done => client.GetSelectionOwner(atoms.CLIPBOARD, done))
  /** The word may come late, when we own the clipboard again. */
  const forget = async () => {
    if ((await owner()) !== own) forms = new Map()
  }

  const answer = async (request: XEvent) => {
    const { requestor, target, selection, time } = request
    // Very old programs name no property.
    const property = request.property || target
    const content = forms.get(target)
    const notice = { name: 'SelectionNotify', time, requestor, selection, target, property }
    const tell = (given: boolean) =>
      client.SendEvent(requestor, 0, 0, { ...notice, property: given ? property : 0 })
    if (target === atoms.TARGETS) {
      client.ChangeProperty(0, requestor, property, atoms.ATOM, 32, [atoms.TARGETS, ...forms.keys()])
      tell(true)
    } else if (!content) {
      tell(false)
    } else if (content.length <= partSize) {
      client.ChangeProperty(0, requestor, property, target, 8, content)
      tell(true)
    } else {
      await sendInParts(requestor, property, target, content, () => tell(true))
    }
  }

  const sendInParts = async (
    reader: number,
    property: number,
    target: number,
    content: Buffer,
    tell: () => void,
  ) => {
    x.select(reader, 'PropertyChange')
    const taken = () =>
      until(reader, event => event.name === 'PropertyNotify' && event.atom === property && event.state === 1)
    let next = taken()
    client.ChangeProperty(0, reader, property, atoms.INCR, 32, [content.length])
    tell()
    for (let at = 0; ; at += partSize) {
      await next
      next = taken()
      const part = content.subarray(at, at + partSize)
      client.ChangeProperty(0, reader, property, target, 8, part)
      // An empty part is the last one.
      if (!part.length) {
        next.catch(() => {})
        return x.deselect(reader)
      }
    }
  }

  const until = (window: number, test: (event: XEvent) => boolean) =>
    new Promise<XEvent>((done, failed) => {
      const timer = setTimeout(() => {
        end()
        failed(new Error('the other program does not hand over the clipboard'))
      }, patience)
      const end = x.on(window, event => {
        if (!test(event)) return
        clearTimeout(timer)
        end()
        done(event)
      })
    })

  const take = () =>
    x.ask<{ type: number; data: Buffer }>(done =>
      client.GetProperty(1, own, atoms.KORVANE_DATA, 0, 0, 0x1fffffff, done as never),
    )

  /** One at a time: all answers come to the same property. */
  let turn: Promise<unknown> = Promise.resolve()
  const read = (target: number): Promise<Buffer | undefined> => {
    const mine = turn.then(() => readNow(target))
    turn = mine.catch(() => {})
    return mine
  }
  const readNow = async (target: number) => {
    const holder = await owner()
    if (!holder || holder === own) return holder ? forms.get(target) : undefined
    const told = until(own, event => event.name === 'SelectionNotify' && event.target === target)
    client.ConvertSelection(own, atoms.CLIPBOARD, target, atoms.KORVANE_DATA)
    if (!(await told).property) return undefined
    // Taking the first answer asks for the first part, so that we listen before.
    const isPart = (event: XEvent) =>
      event.name === 'PropertyNotify' && event.atom === atoms.KORVANE_DATA && event.state === 0
    let next = until(own, isPart)
    next.catch(() => {})
    const first = await take()
    if (first.type !== atoms.INCR) return first.data
    const parts: Buffer[] = []
    for (;;) {
      await next
      next = until(own, isPart)
      next.catch(() => {})
      const { data } = await take()
      if (!data.length) return Buffer.concat(parts)
      parts.push(data)
    }
  }
  const readText = async (...targets: Target[]) => {
    for (const target of targets) {
      const found = await read(atoms[target])
      if (found) return found.toString()
    }
    return ''
  }
  const offer = async (content: Map<Target, Buffer>) => {
    forms = new Map([...content].map(([target, data]) => [atoms[target], data]))
    const wanted = forms.size ? own : 0
    client.SetSelectionOwner(wanted, atoms.CLIPBOARD)
    if ((await owner()) !== wanted) throw new Error('another program holds the clipboard')
  }

  return {
    readText: () => readText('UTF8_STRING', 'text/plain;charset=utf-8', 'text/plain'),
    readHtml: () => readText('text/html'),
    readImage: () => read(atoms['image/png']),
    readFiles: async () => pathsOf(await readText('text/uri-list', 'x-special/gnome-copied-files')),
    write: content => offer(formsOf(content)),
    clear: () => offer(new Map()),
  }
}
