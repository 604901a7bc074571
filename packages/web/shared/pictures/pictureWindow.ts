import { BrowserType } from '#constant/browserKinds'
import { attempt } from '#common/attempt'
import { askShell, hasShell } from '#common/shell'

/** Who only passes with the pointer wants to see no picture. */
const rest = 80
/** The chat that has just been opened is still being drawn. */
const settling = 1500

let timer: ReturnType<typeof setTimeout> | undefined
let quiet: ReturnType<typeof setTimeout> | undefined

const prepare = () => attempt('准备图片窗口', () => askShell('browser.createWindow', BrowserType.ImageWindow))

/** The window for pictures takes longer to make than a user likes to wait, so it begins before he clicks. */
export const pictureWindow = {
  /** The user sees a picture, and may want it larger. */
  expect() {
    clearTimeout(quiet)
    if (hasShell()) quiet = setTimeout(() => requestIdleCallback(() => void prepare()), settling)
  },
  approach() {
    if (hasShell()) timer = setTimeout(() => void prepare(), rest)
  },
  leave: () => clearTimeout(timer),
}
