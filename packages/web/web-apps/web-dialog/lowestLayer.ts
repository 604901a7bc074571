/** Web dialogs count upwards from here. */
export const lowestLayer = 10000
