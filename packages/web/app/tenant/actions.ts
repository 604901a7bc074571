import type { SpaceRecord } from '#common/records'
import { mayLose } from '#web/base'
import { openMultiVerifyDialog } from '#web/login/verify/openMultiVerifyDialog'
import { holdsText } from '#web/shared/web-container/writtenTexts'
import { switchSpace as switchTo } from './switchSpace'

let question: Promise<boolean> | undefined
const isGivenUp = () => (question ??= mayLose().finally(() => (question = undefined)))

/** The pages of the company load anew for the other one. */
async function holdsTextOfCompany() {
  const pages = [...document.querySelectorAll('.hosting-page')]
  return (await Promise.all(pages.map(holdsText))).includes(true)
}

export async function switchSpace(space: SpaceRecord): Promise<void> {
  if ((await holdsTextOfCompany()) && !(await isGivenUp())) return
  await switchTo(space, openMultiVerifyDialog)
}
