import { reportUsage } from './shell'

/** A line of the usage statistics. */
export const reportNavUsage = (dtxt: string, ntxt?: string): void => reportUsage({ dtxt, ntxt })
