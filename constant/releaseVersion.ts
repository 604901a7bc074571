const form = /^v?(\d+)\.(\d+)\.(\d+)(?:-([\w.-]+))?(?:\+[\w.-]+)?$/

const isNumber = (text: string) => /^\d+$/.test(text)

function compareParts(one: string, other: string): number {
  if (isNumber(one) && isNumber(other)) return Number(one) - Number(other)
  // numbers come before words
  if (isNumber(one) !== isNumber(other)) return isNumber(one) ? -1 : 1
  return one === other ? 0 : one < other ? -1 : 1
}

/** A release comes after its own previews: "8.6.0-2" lies before "8.6.0". */
function comparePreviews(one = '', other = ''): number {
  if (!one || !other) return Number(!one) - Number(!other)
  const [ones, others] = [one.split('.'), other.split('.')]
  for (const [index, part] of ones.entries()) {
    const opposite = others[index]
    if (opposite === undefined) return 1
    const order = compareParts(part, opposite)
    if (order) return order
  }
  return ones.length - others.length
}

/** By the order of semantic versions: below 0 when `one` is older. Not a number when either is no version. */
export function compareVersions(one: string, other: string): number {
  const [first, second] = [form.exec(one.trim()), form.exec(other.trim())]
  if (!first || !second) return Number.NaN
  for (const at of [1, 2, 3]) {
    const order = Number(first[at]) - Number(second[at])
    if (order) return order
  }
  return comparePreviews(first[4], second[4])
}

export interface Release {
  version?: string | null
  build?: string | number | null
}

const buildOf = ({ build }: Release) => (Number.isFinite(Number(build)) ? Number(build) : 0)

/** Whether `latest` came after `known`: by its version, then by its build. */
export function isNewerRelease(known: Release, latest: Release): boolean {
  if (!latest.version) return false
  if (!known.version) return true
  const order = compareVersions(known.version, latest.version)
  return order < 0 || (order === 0 && buildOf(known) < buildOf(latest))
}

/**
 * Whether a package must not be installed over the running client: it names an older release, or none. One that names
 * no build is taken by its version alone.
 */
export function isOutdated(packaged: string, running: Release): boolean {
  const [, version, build = running.build] = /^(?:\d+:)?(\d+\.\d+\.\d+)(?:-(\d+))?/.exec(packaged) ?? []
  return !version || isNewerRelease({ version, build }, running)
}
