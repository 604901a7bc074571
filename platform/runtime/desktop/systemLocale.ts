/** That of the client's own texts. */
const untranslated = 'zh-CN'

/** The language in which the user wants programs to speak, as 'zh-TW'. */
export function systemLocale(env = process.env, platform = process.platform): string {
  if (platform !== 'linux') return Intl.DateTimeFormat().resolvedOptions().locale
  const wanted = env.LANGUAGE || env.LC_ALL || env.LC_MESSAGES || env.LANG || ''
  // "C" and "POSIX" name no language: they ask for a program's texts as they were written.
  return /^[a-z]{2,3}(_[A-Z]{2})?/.exec(wanted)?.[0].replace('_', '-') ?? untranslated
}

/**
 * What programs need beside the environment to know every letter. Where the session knows ASCII alone, a dialog would
 * refuse the others, and the browser could not read its own files in a folder that is named with them.
 */
export function localeFor(
  { LC_ALL, LC_CTYPE, LANG }: NodeJS.ProcessEnv,
  platform = process.platform,
): Record<string, string> {
  const isKnown = platform !== 'linux' || /utf-?8/i.test(LC_ALL || LC_CTYPE || LANG || '')
  return isKnown ? {} : { LC_ALL: 'C.UTF-8' }
}
