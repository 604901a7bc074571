/** What stands for somebody without a picture: the end of his name, in a colour of its own. */
{
  const palettes = [
    ['#F2D0B6', '#B92100'],
    ['#C7D4E8', '#021F50'],
    ['#C8ECED', '#255E5E'],
    ['#DBE1D5', '#303E20'],
    ['#F8EACD', '#705106'],
    ['#D6D4E8', '#2A2457'],
  ]
  globalThis.coloursOf = name => {
    const [background, color] = palettes[(name.charCodeAt(0) || 0) % palettes.length]
    return `background:${background};color:${color}`
  }
  globalThis.initials = (name, length) =>
    /[\u4e00-\u9fa5]/.test(name) ? name.slice(-length) : name.slice(0, length)
}
