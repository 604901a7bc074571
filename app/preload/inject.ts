import type { PageLocation, PageProgram } from '#constant/records'

const placed = (element: HTMLElement) =>
  new Promise<void>((done, fail) => {
    element.onload = () => done()
    element.onerror = () => fail(new Error(`could not load ${element.getAttribute('src') ?? ''}`))
    document.head.append(element)
  })

export const loadScript = (url: string): Promise<void> =>
  placed(Object.assign(document.createElement('script'), { type: 'module', src: url }))

export const loadStyle = (url: string): Promise<void> =>
  placed(Object.assign(document.createElement('link'), { rel: 'stylesheet', href: url }))

function setLocation({ query = {}, hash = '' }: PageLocation) {
  const given = Object.entries(query).filter(([, value]) => value !== undefined)
  const search = new URLSearchParams(given.map(([name, value]) => [name, String(value)])).toString()
  history.replaceState(
    history.state,
    '',
    `${search && `?${search}`}${hash && `#${hash}`}` || location.pathname,
  )
}

/** Turns a page that was made in advance into another: as if its document had just been opened. */
export async function runProgram({ location: place = {}, css, js }: PageProgram): Promise<void> {
  setLocation(place)
  const app = document.createElement('div')
  app.id = 'app'
  document.body.replaceChildren(app)
  await Promise.all(css.map(loadStyle))
  for (const url of js) await loadScript(url)
}
