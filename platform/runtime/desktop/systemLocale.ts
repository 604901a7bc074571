import { execFileSync } from 'node:child_process'

/** That of the client's own texts. */
const untranslated = 'zh-CN'

const ownLocale = () => Intl.DateTimeFormat().resolvedOptions().locale

/** The user's languages on macOS, as 'zh-Hans-DE': Chinese in short characters, in Germany. */
function macLanguages() {
  try {
    return execFileSync('/usr/bin/defaults', ['read', '-g', 'AppleLanguages'], { encoding: 'utf8' })
  } catch {
    return ownLocale()
  }
}

/** The first one, with the country where its letters are at home. */
function localeAmong(languages: string) {
  const { language, script, region } = new Intl.Locale(
    /[a-z]{2,3}(-\w+)*/.exec(languages)?.[0] ?? untranslated,
  )
  const home = script ? new Intl.Locale(language, { script }).maximize().region : region
  return home ? `${language}-${home}` : language
}

/** The language in which the user wants programs to speak, as 'zh-TW'. */
export function systemLocale(
  env = process.env,
  platform = process.platform,
  languagesOf = macLanguages,
): string {
  // A terminal tells programs the language, and the login does not.
  if (platform === 'darwin') return localeAmong(languagesOf())
  if (platform !== 'linux') return ownLocale()
  const wanted = env.LANGUAGE || env.LC_ALL || env.LC_MESSAGES || env.LANG || ''
  // "C" and "POSIX" name no language: they ask for a program's texts as they were written.
  return /^[a-z]{2,3}(_[A-Z]{2})?/.exec(wanted)?.[0].replace('_', '-') ?? untranslated
}

/** The letters that programs know. A session may name a language that is not installed: they know ASCII alone then. */
function knownLetters(env: NodeJS.ProcessEnv) {
  try {
    const stdio = ['ignore', 'pipe', 'ignore'] as const
    return execFileSync('locale', ['charmap'], {
      env,
      encoding: 'utf8',
      timeout: 1000,
      stdio: [...stdio],
    }).trim()
  } catch {
    return 'UTF-8'
  }
}

/**
 * What programs need beside the environment to know every letter. Where the session knows ASCII alone, a dialog would
 * refuse the others, and the browser could not read its own files in a folder that is named with them.
 */
export function localeFor(
  env: NodeJS.ProcessEnv,
  platform = process.platform,
  lettersOf = knownLetters,
): Record<string, string> {
  if (platform !== 'linux') return {}
  const named = env.LC_ALL || env.LC_CTYPE || env.LANG || ''
  const isKnown = /utf-?8/i.test(named) && (named.startsWith('C.') || lettersOf(env) === 'UTF-8')
  return isKnown ? {} : { LC_ALL: 'C.UTF-8' }
}
