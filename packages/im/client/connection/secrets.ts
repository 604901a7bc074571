/**
 * Messages to robots carry the user's access token, and message bodies are JSON text inside JSON text: each
 * level puts more backslashes before its quotes.
 */
const accessToken = /(?<!\\)(\\*)"vlt_access_token\1"(\s*:\s*)\1".*?(?<!\\)\1"/gs

const holdsToken = (text: string) => text.includes('vlt_access_token')

/** JSON text as it may stand in a log. */
export const withoutTokens = (json: string): string =>
  holdsToken(json) ? json.replace(accessToken, '$1"vlt_access_token$1"$2$1"$1"') : json

/** The packet as it may stand in a log. */
export function packetForLog(packet: unknown): unknown {
  const json = JSON.stringify(packet)
  return json && holdsToken(json) ? JSON.parse(withoutTokens(json)) : packet
}
