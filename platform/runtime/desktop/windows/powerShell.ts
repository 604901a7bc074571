import { join } from 'node:path'

/** By its full path: another program of this name may come first. */
const program = () =>
  join(process.env.SystemRoot ?? 'C:\\Windows', 'System32', 'WindowsPowerShell', 'v1.0', 'powershell.exe')

/** The program and its words. The script travels encoded, so that no quote of it is read on the way. */
export const powerShell = (script: string): [program: string, args: string[]] => [
  program(),
  [
    '-NoLogo',
    '-NoProfile',
    '-NonInteractive',
    '-STA',
    '-EncodedCommand',
    Buffer.from(`$ProgressPreference = 'SilentlyContinue'\n${script}`, 'utf16le').toString('base64'),
  ],
]

/** A text within a script. Letters alone: several signs end a quoted text there. */
export const quotedForPowerShell = (text: string) =>
  `([Text.Encoding]::UTF8.GetString([Convert]::FromBase64String('${Buffer.from(text).toString('base64')}')))`
