export const appName = 'Korvane'
/** By which the system knows the client's windows and notices. */
export const appModelId = 'com.quendal.drumletMac'
