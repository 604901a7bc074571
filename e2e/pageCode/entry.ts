import { runInWorker } from '#common/runInWorker'
import { getFontWidth } from '#common/scrolling'
import { xssFilter } from '#common/xssFilter'
import { plainHttp } from '#http/plainHttp'

/** What the story reaches by name. */
const code = { getFontWidth, plainHttp, runInWorker, xssFilter }
export type PageCode = typeof code

Object.assign(globalThis, { code })
