/** The desktop knows no position: questions go without one. */
export const getLocation = () => ({ location: {}, empty: true, expire: 0 })
export const refreshLocation = () => new Promise<never>(() => {})
