/** Days to come hold nothing, nor does one that has only just begun. */
export const isTooLate = (day: Date): boolean => day.getTime() > Date.now() - 8_640_000

/** A day, "yyyy-MM-dd", at its first or at its last second, in epoch milliseconds. */
export const startOfDay = (day: string): number => Date.parse(`${day}T00:00:00`)
export const endOfDay = (day: string): number => Date.parse(`${day}T23:59:59`)
