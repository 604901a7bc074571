import { createRequire } from 'node:module'
import { pathToFileURL } from 'node:url'

/** A native module, or a script that loads one. */
export async function loadPlugin(file: string): Promise<Record<string, unknown>> {
  if (!/\.m?js$/.test(file)) return createRequire(file)(file) as Record<string, unknown>
  const loaded = (await import(pathToFileURL(file).href)) as Record<string, unknown>
  return (loaded.default as Record<string, unknown> | undefined) ?? loaded
}
