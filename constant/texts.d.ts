/** The file as a text. */
declare module '*?raw' {
  const text: string
  export default text
}

/** The file as a data address. */
declare module '*?inline' {
  const address: string
  export default address
}
