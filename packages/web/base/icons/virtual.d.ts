declare module 'virtual:icons.css'
declare module 'virtual:icon-sprite' {
  const symbols: string
  export default symbols
}
