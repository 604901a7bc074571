const systems = [
  [/Win/, 'windows'],
  [/Mac/, 'mac'],
  [/Linux/, 'unknown'],
  [/iPhone|iPad/, 'ios'],
  [/Android/, 'android'],
] as const

/** What the page runs on, as the service names it. */
export const systemName = (platform = navigator.platform) =>
  systems.find(([pattern]) => pattern.test(platform))?.[1] ?? 'unknown'
