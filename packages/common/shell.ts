import { type DataSync } from '#preload/bridge'
import { type Invoke } from '#preload/signatures'

/** Asks the shell. It rejects in a page that was opened without one. */
export const askShell: Invoke = (channel, ...args) =>
  globalThis.korvane
    ? globalThis.korvane.invoke(channel, ...args)
    : Promise.reject(new Error(`no shell answers '${channel}'`))

/** To every other window whose kind takes the channel. */
export const tellWindows: DataSync['send'] = async (channel, data) =>
  globalThis.korvane?.dataSync.send(channel, data)
