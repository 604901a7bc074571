/** Through a selection: a page in a panel may not always write to the clipboard by itself. */
export function copyText(text: string) {
  const area = document.createElement('textarea')
  area.value = text
  area.style.cssText = 'position:fixed;top:-1000px;left:-1000px'
  document.body.append(area)
  area.select()
  document.execCommand('copy')
  area.remove()
}
