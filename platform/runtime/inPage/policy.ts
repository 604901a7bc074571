import { syncAddress } from '#runtime/messages/messageForm'

/** A page's policy with the shell's address among those that may be called, so that its preload is not cut off. */
export function withShell(policy: string): string {
  const allow = (rule: string) => `${rule.replace(/'none'/i, '')} ${new URL(syncAddress).origin}`
  return policy
    .split(',')
    .map(single => {
      const rules = single
        .split(';')
        .map(rule => rule.trim())
        .filter(Boolean)
      const at = rules.findIndex(rule => /^connect-src\b/i.test(rule))
      const fallback = rules.find(rule => /^default-src\b/i.test(rule))
      if (at >= 0) rules[at] = allow(rules[at]!)
      else if (fallback) rules.push(allow(fallback.replace(/^default-src/i, 'connect-src')))
      return rules.join('; ')
    })
    .join(', ')
}
