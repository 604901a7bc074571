import { md5 } from '@noble/hashes/legacy.js'
import { utf8ToBytes } from '@noble/hashes/utils.js'

const colors = ['#18B681', '#FFA600', '#FF5735', '#588CE9'] as const

/** The same text has the same colour everywhere. */
export const colorUtil = {
  getColor: (text?: string) => colors[(md5(utf8ToBytes(text ?? ''))[0]! >> 4) % colors.length]!,
}
