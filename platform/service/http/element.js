/** An element with its attributes, listeners (functions) and children. Texts are never markup. */
globalThis.h = (tag, attributes, ...children) => {
  const element = document.createElement(tag)
  for (const [name, value] of Object.entries(attributes ?? {})) {
    if (typeof value === 'function') element.addEventListener(name, value)
    else if (typeof value === 'boolean') element[name] = value
    else if (value !== undefined) element.setAttribute(name, value)
  }
  element.append(...children.filter(child => child || child === 0))
  return element
}
