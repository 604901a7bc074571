/** An application has one tab in the built-in browser, for each company: opened again, it is shown as it was left. */
export const applicationTab = (tenantId: string, serviceCode: string) =>
  `application-${tenantId}-${serviceCode}`
