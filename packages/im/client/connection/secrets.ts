/**
 * Messages to robots carry the user's access token, and message bodies are JSON text inside JSON text: each
 * level puts more backslashes before its quotes.
 */
const accessToken = /(?<!\\)(\\*)"vlt_access_token\1"(\s*:\s*)\1".*?(?<!\\)\1"/gs

const holdsToken = (text: string) => text.includes('vlt_access_token')

/** JSON text as it may lie on the disk. */
export const withoutTokens = (json: string): string =>
  holdsToken(json) ? json.replace(accessToken, '$1"vlt_access_token$1"$2$1"$1"') : json

/** Fields that name a party, a thing or its state. What stands in any other may be somebody's own words. */
const naming =
  /(?:id|ids|type|code|state|status|opcode|version)$|^(?:from|to|sender|receiver|category|action)$/i
const isPlainName = (text: string) => /^[\w.@:/-]{1,120}$/.test(text)

/**
 * A packet as it may stand in a log, which users send to others: names and numbers, and of every other text only how
 * long it is.
 */
export function packetForLog(packet: unknown, field = ''): unknown {
  if (typeof packet === 'string')
    return naming.test(field) && isPlainName(packet) ? packet : `(${packet.length})`
  if (Array.isArray(packet)) return packet.map(item => packetForLog(item, field))
  if (typeof packet !== 'object' || packet === null) return packet
  return Object.fromEntries(Object.entries(packet).map(([name, value]) => [name, packetForLog(value, name)]))
}
