/** The browser of this machine, when there is one. */
export function findChromium(): string | undefined
