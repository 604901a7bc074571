import { PASTE_BEGINS } from '#constant/pageRuntime'
import type { Port } from '#runtime/inPage/port'

/** What the shell finds in the page when it is asked about files. */
interface Shown {
  files: File[]
  inputs: Record<string, HTMLInputElement>
}

/** Where the files of a web page lie stays with the shell. Only the user drops any: events of page code do not count. */
export function watchDrops(port: Port, shown: Pick<Shown, 'files'>) {
  const listen = ({ isTrusted, dataTransfer }: DragEvent) => {
    if (!isTrusted || !dataTransfer?.files.length) return
    shown.files = [...dataTransfer.files]
    port.send('runtime:dropped', shown.files.length)
  }
  addEventListener('drop', listen, true)
}

/**
 * Local paths of files that the user drops, pastes or picks. The browser tells them to the shell alone, and not
 * at once. Page code wants them while it handles the event, so that the event is held back for that moment.
 */
export function createFiles(port: Port, shown: Shown) {
  const paths = new WeakMap<Blob, string>()
  const again = new WeakSet<Event>()

  const learn = async (files: File[]) => {
    const unknown = files.filter(file => !paths.has(file))
    if (!unknown.length) return
    shown.files = unknown
    // The shell alone hears them of the browser.
    const found = (await port.invoke('runtime:filePaths', unknown.length).catch(() => [])) as string[]
    unknown.forEach((file, at) => paths.set(file, found[at] ?? ''))
  }

  /** `copy` makes the event once more, as the browser empties the transfer when the first one ends. */
  const hold = (event: Event, files: File[], copy: () => Event) => {
    if (again.has(event) || files.every(file => paths.has(file))) return
    event.stopImmediatePropagation()
    event.preventDefault()
    const { target } = event
    const second = copy()
    again.add(second)
    void learn(files).then(() => target?.dispatchEvent(second))
  }

  addEventListener(
    'drop',
    event => {
      const { dataTransfer } = event
      if (!dataTransfer?.files.length) return
      hold(event, [...dataTransfer.files], () => {
        const { clientX, clientY, screenX, screenY, ctrlKey, shiftKey, altKey, metaKey } = event
        const place = { clientX, clientY, screenX, screenY, ctrlKey, shiftKey, altKey, metaKey }
        const second = new DragEvent('drop', { bubbles: true, cancelable: true, composed: true, ...place })
        return Object.defineProperty(second, 'dataTransfer', { value: keep(dataTransfer) })
      })
    },
    true,
  )
  addEventListener(
    'paste',
    event => {
      const { clipboardData } = event
      if (!clipboardData?.files.length) return
      hold(event, [...clipboardData.files], () => {
        event.target?.dispatchEvent(new Event(PASTE_BEGINS, { bubbles: true }))
        const second = new ClipboardEvent('paste', { bubbles: true, cancelable: true, composed: true })
        return Object.defineProperty(second, 'clipboardData', { value: keep(clipboardData) })
      })
    },
    true,
  )
  addEventListener(
    'change',
    event => {
      if (!(event.target instanceof HTMLInputElement) || !event.target.files?.length) return
      hold(event, [...event.target.files], () => new Event('change', { bubbles: true }))
    },
    true,
  )

  return {
    pathOfFile: (file: Blob) => paths.get(file) ?? '',
    /** As if the user had picked it: the browser gives pages no other way to a file. */
    async fileOf(path: string) {
      const token = crypto.randomUUID()
      const input = document.createElement('input')
      input.type = 'file'
      shown.inputs[token] = input
      try {
        await port.invoke('runtime:pickFile', token, path)
        const file = input.files![0]!
        paths.set(file, path)
        return file
      } finally {
        delete shown.inputs[token]
      }
    },
  }
}

/** The parts of a transfer that can be read, for after its end. */
function keep(transfer: DataTransfer) {
  const texts = new Map(transfer.types.map(type => [type, transfer.getData(type)]))
  return {
    files: transfer.files,
    types: [...transfer.types],
    dropEffect: transfer.dropEffect,
    effectAllowed: transfer.effectAllowed,
    getData: (type: string) => texts.get(type) ?? '',
    items: [...transfer.items].map(item => {
      const file = item.getAsFile()
      const entry = item.webkitGetAsEntry()
      const { kind, type } = item
      return { kind, type, getAsFile: () => file, webkitGetAsEntry: () => entry }
    }),
  }
}
