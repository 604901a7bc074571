/** Sets query values of an address, before its fragment. Absent ones are left out. */
export function withParameters(address: string, values: Record<string, unknown>) {
  if (!URL.canParse(address)) return address
  const url = new URL(address)
  for (const [name, value] of Object.entries(values)) {
    if (value !== undefined && value !== null) url.searchParams.set(name, String(value))
  }
  return url.href
}
