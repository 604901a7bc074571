/** Runs in the hosted page: the tenant's style sheet takes the place of an earlier one. Without an address that only goes. */
export const themeScript = (address: string) => `requestIdleCallback(() => {
  for (const link of document.head.querySelectorAll('link[rel~="stylesheet"][href*="designtokens"]')) link.remove()
  const href = ${JSON.stringify(address)}
  if (href) document.head.append(Object.assign(document.createElement('link'), { rel: 'stylesheet', href }))
})`
