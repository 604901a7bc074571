// The options of `npm start`, checked before anything is installed or built.
import { resolve } from 'node:path'
import { parseArgs } from 'node:util'

const known = {
  profile: {
    type: 'string',
    value: 'DIR',
    means: 'the folder of the user data; two folders are two clients side by side',
  },
  headless: { type: 'boolean', means: 'no window on the screen; also chosen without a display' },
  service: {
    type: 'string',
    value: 'URL',
    means: 'the service to talk to; else the local one of this checkout',
  },
  'debug-port': {
    type: 'string',
    value: 'N',
    means: 'lets a test driver attach to the windows; 0 takes a free port',
  },
  dev: { type: 'boolean', means: 'pages that update as you type' },
  useWebrtc: { type: 'boolean', means: 'screenshots through a media stream' },
  relaunch: { type: 'boolean', means: 'given by a client that starts itself again' },
}

export const usage = Object.entries(known)
  .map(([name, { value, means }]) => `  ${`--${name}${value ? ` ${value}` : ''}`.padEnd(18)}${means}`)
  .join('\n')

/** The command line that says the same. A link is looked for in the last place, and nothing in it is an option. */
export const toArguments = ({ links, ...values }) => [
  ...Object.entries(values).flatMap(([name, value]) =>
    value === true ? [`--${name}`] : [`--${name}`, value],
  ),
  ...(links.length ? ['--', ...links] : []),
]

/** The options by name, and as `links` what else stands in the command line. Throws a message for the user. */
export function readOptions(args) {
  let parsed
  try {
    parsed = parseArgs({ args, options: known, allowPositionals: true })
  } catch (error) {
    throw new Error(error.message.split('. ')[0], { cause: error })
  }
  const { values, positionals } = parsed
  const port = values['debug-port']
  if (port !== undefined && !(/^\d+$/.test(port) && Number(port) < 65_536)) {
    throw new Error(`--debug-port needs a number from 0 to 65535, not '${port}'`)
  }
  if (
    values.service !== undefined &&
    !(/^https?:\/\/[^/]/.test(values.service) && URL.canParse(values.service))
  ) {
    throw new Error(`--service needs an http address, not '${values.service}'`)
  }
  if (values.profile !== undefined) values.profile = resolve(values.profile)
  return { ...values, links: positionals }
}
