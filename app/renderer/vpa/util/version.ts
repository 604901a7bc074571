import { Toast } from '#web/base/components/toast/toast'

interface BuildInfo {
  time: string
  target: string
  hash: string
}

declare const __BUILD_INFO__: BuildInfo | undefined

/** When and for what these pages were built. */
export const buildInfo: BuildInfo =
  typeof __BUILD_INFO__ === 'undefined' ? { time: '', target: 'Development', hash: '' } : __BUILD_INFO__

export const showVersion = () =>
  Toast({ message: `${buildInfo.target} ${buildInfo.time} ${buildInfo.hash}`, position: 'middle' })
