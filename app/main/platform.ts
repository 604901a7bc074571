/** The systems that behave differently. */
export const isMac = process.platform === 'darwin'
export const isWin = process.platform === 'win32'
export const isLinux = process.platform === 'linux'
export const ohos = ['ohos', 'openharmony'].includes(process.platform)
