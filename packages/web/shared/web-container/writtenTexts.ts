import type { GuestView } from '#constant/pageRuntime'

const fieldsThat = (hold: string) => `document.activeElement?.isContentEditable ||
  [...document.querySelectorAll('textarea, input:not([type=search], [type=checkbox], [type=radio])')]
    .some(field => !field.readOnly && field.value !== field.defaultValue && ${hold})`

const ask = (guest: GuestView | undefined, script: string): Promise<boolean> =>
  Promise.resolve(guest?.evaluate(script)).then(Boolean, () => false)

/** Whether there may be something that the visitor has written and would lose. What he seeks he would not. */
export const mayHoldText = (guest?: GuestView): Promise<boolean> => ask(guest, fieldsThat('true'))

/** All that are on the page now. */
export const hostedViews = new Set<GuestView>()

/** A page that is busy for longer may hold one. */
const patience = 3000

const written = fieldsThat(`field.matches(':user-valid, :user-invalid')`)

const holdsAny = (guest: GuestView) =>
  Promise.race([
    Promise.all([
      ask(guest, written),
      // most portals have their forms in frames
      Promise.resolve(guest.evaluateInFrames(written)).then(
        answers => answers.includes(true),
        () => false,
      ),
    ]).then(answers => answers.includes(true)),
    new Promise<boolean>(done => setTimeout(done, patience, true)),
  ])

/**
 * Whether a text waits in one of the hosted pages within the element. What a page has filled in itself is none: of fields
 * that were left, the browser knows whether somebody has written there.
 */
export async function holdsText(place: Element): Promise<boolean> {
  const within = [...hostedViews].filter(({ element }) => place.contains(element))
  return (await Promise.all(within.map(holdsAny))).includes(true)
}
