/** A line of the usage statistics. */
export const reportNavUsage = (dtxt: string, ntxt?: string) =>
  globalThis.korvane?.uba.reportUbaAnalys({ dtxt, ntxt })
