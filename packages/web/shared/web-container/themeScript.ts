/** Runs in the hosted page: the tenant's style sheet takes the place of an earlier one. */
export const themeScript = (address: string) => `requestIdleCallback(() => {
  for (const link of document.head.querySelectorAll('link[rel~="stylesheet"][href*="designtokens"]')) link.remove()
  document.head.append(Object.assign(document.createElement('link'), { rel: 'stylesheet', href: ${JSON.stringify(address)} }))
})`
