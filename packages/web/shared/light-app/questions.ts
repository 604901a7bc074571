/** Asks the assistant that the app shows. */
export const askScript = (msg: string) => `vpa.sendMessage(${JSON.stringify({ msg })})`

const fields = 'textarea, input:not([type]), input[type=text], [contenteditable]:not([contenteditable=false])'

/** Writes into the app's field, as if the user had typed it. */
export const writeScript = (text: string) => `(() => {
  const isOpen = field => field.checkVisibility() && !field.disabled && !field.readOnly
  const field = [...document.querySelectorAll('${fields}')].findLast(isOpen)
  if (!field) return
  field.focus()
  document.execCommand('insertText', false, ${JSON.stringify(text)})
})()`
