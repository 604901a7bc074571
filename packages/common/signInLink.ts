/**
 * The token of a link that signs its bearer in, such as "zeq://x/start/TOKEN". The marker counts in the path alone: a
 * link may carry another address in its query.
 *
 * The login page takes the link that the client was started with, and removes it from the shell's store; links that
 * come later reach it as the event "onLoginByToken".
 */
export function signInTokenOf(link: unknown): string | undefined {
  if (typeof link !== 'string') return undefined
  const found = /\/(?:start\/|sso:)([^/]+)/.exec(link)
  return found && !link.slice(0, found.index).includes('?') ? found[1] : undefined
}
