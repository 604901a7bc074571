import type { Page } from '#runtime/types'

const patience = 1000

/** Whether a script in the page says so, for questions before something closes. A page that does not answer keeps nobody. */
export const saysYes = (page: Page, script: string): Promise<boolean> =>
  Promise.race([
    Promise.resolve(page.evaluate<boolean>(script)).then(
      answer => answer === true,
      () => false,
    ),
    new Promise<false>(done => void setTimeout(done, patience, false).unref()),
  ])
