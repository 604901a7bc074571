import type { PostBody } from '#constant/records'
import type { FormContent } from '#runtime/types'

/** Of windows that nobody opened after all. */
const mostKept = 5

const forms = new Map<number, FormContent>()
let last = 0

/** What a form sends to the window that it opens, for the page that decides about it: photos would take seconds to pass it. */
export function keepForm(form: FormContent): PostBody {
  forms.set(++last, form)
  for (const id of forms.keys()) if (id <= last - mostKept) forms.delete(id)
  return { contentType: form.contentType, kept: last }
}

const formType = 'application/x-www-form-urlencoded'

/** Goes out once. */
export function takeForm({ contentType = formType, data = '', kept }: PostBody): FormContent | undefined {
  if (kept === undefined) return { body: Buffer.from(data), contentType }
  const form = forms.get(kept)
  forms.delete(kept)
  return form
}
