import { join, resolve } from 'node:path'
import { parseArgs } from 'node:util'
import type { Installation } from '#main/installation'

/** How this client was started: by its command line, and by what `npm start` found out before. */
export interface StartOptions {
  /** The user-data folder. */
  profile: string
  headless: boolean
  debugPort: number | undefined
  /** The service whose `client-settings.json` holds the deployment settings; '' without one. */
  service: string
  /** The browser takes the pictures of the screen, where the shell's own are wrong or missing. */
  useWebrtc: boolean
  /** The folder of the built pages, or the address of the development server. */
  pages: string
}

export function readStartOptions(
  { root, built }: Pick<Installation, 'root' | 'built'>,
  args: readonly string[] = process.argv.slice(2),
  env: NodeJS.ProcessEnv = process.env,
): StartOptions {
  const { values } = parseArgs({
    args: [...args],
    strict: false,
    options: {
      profile: { type: 'string' },
      headless: { type: 'boolean' },
      useWebrtc: { type: 'boolean' },
      service: { type: 'string' },
      'debug-port': { type: 'string' },
    },
  })
  const text = (value: string | boolean | undefined) => (typeof value === 'string' ? value : undefined)
  const port = text(values['debug-port'])
  return {
    profile: resolve(text(values.profile) ?? join(root, '.data/profile')),
    headless: values.headless === true,
    useWebrtc: values.useWebrtc === true,
    debugPort: port === undefined ? undefined : Number(port),
    service: text(values.service) ?? '',
    pages: env.KORVANE_PAGES ?? join(built, 'renderer'),
  }
}
