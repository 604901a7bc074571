import { type Invoke } from '#preload/signatures'

/** Asks the shell. It rejects in a page that was opened without one. */
export const askShell: Invoke = (channel, ...args) =>
  globalThis.korvane
    ? globalThis.korvane.invoke(channel, ...args)
    : Promise.reject(new Error(`no shell answers '${channel}'`))
