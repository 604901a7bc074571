import { askShell } from '#common/shell'
import { answeredElsewhere } from './lateKeys'

/** Asks the shell for what the user says in a window of the desktop's own, as which file he means. */
export const askByDialog: typeof askShell = (channel, ...args) =>
  answeredElsewhere(askShell(channel, ...args))
