import type { GuestView } from '#constant/pageRuntime'

/**
 * Where the cursor is: from a frame, the focus is gone as soon as somebody presses beside the page. A frame that is an editor
 * as a whole has the focus from the beginning: without a text it holds none.
 */
const editor = `[document.activeElement, document.getSelection()?.anchorNode].some(place => {
  while (place?.parentElement?.isContentEditable) place = place.parentElement
  return place?.isContentEditable && (/[^\\s\\u200b]/.test(place.innerText) || place.querySelector('img') !== null)
})`

const fieldsThat = (hold: string) => `${editor} ||
  [...document.querySelectorAll('textarea, input:not([type=search], [type=checkbox], [type=radio])')]
    .some(field => !field.readOnly && field.value !== field.defaultValue && ${hold})`

const ask = (guest: GuestView, script: string): Promise<boolean> =>
  Promise.resolve(guest.evaluate(script)).then(Boolean, () => false)

/** All that are on the page now. */
export const hostedViews = new Set<GuestView>()

/** A page that is busy for longer may hold one. */
const patience = 3000

const holdsAny = (guest: GuestView, fields: string, inFrames = fields) =>
  Promise.race([
    Promise.all([
      ask(guest, fields),
      // most portals have their forms in frames
      Promise.resolve(guest.evaluateInFrames(inFrames)).then(
        answers => answers.includes(true),
        () => false,
      ),
    ]).then(answers => answers.includes(true)),
    new Promise<boolean>(done => setTimeout(done, patience, true)),
  ])

const byUser = `(field.type === 'file' || field.matches(':user-valid, :user-invalid'))`

/**
 * Whether there may be something that the visitor has written and would lose. What he seeks he would not, nor the dates with
 * which the lists in frames begin.
 */
export const mayHoldText = async (guest?: GuestView) =>
  guest !== undefined &&
  holdsAny(guest, fieldsThat('true'), fieldsThat(`(field === document.activeElement || ${byUser})`))

const written = fieldsThat(byUser)

/** Until a site has answered for the first time its view is silent, and empty. */
const hasCome = ({ url }: GuestView) => !/^(about:blank.*)?$/.test(url)

/**
 * Whether a text waits in one of the hosted pages within the element. What a page has filled in itself is none: of fields
 * that were left, the browser knows whether somebody has written there.
 */
export async function holdsText(place: Element): Promise<boolean> {
  const within = [...hostedViews].filter(guest => place.contains(guest.element) && hasCome(guest))
  return (await Promise.all(within.map(guest => holdsAny(guest, written)))).includes(true)
}
