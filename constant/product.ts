/** Of the main window, and of all that is measured by it. */
export const mainWindowSize = { width: 1050, height: 630 }

export const appName = 'Korvane'
/** By which the system knows the client's windows and notices. */
export const appModelId = 'com.quendal.drumletMac'
