/*
 * Keeps the emoji codes each user took last in storage, under a key that ends with the member id.
 * Reading drops codes without a picture, and writing builds on that reading.
 */
import { storage, storageKeyStarts } from '#common/storage'
import { vuexBridge } from '#common/vuexBridge'
import { EXPRESSION_IMAGES } from '#web/base'

const most = 10

interface RecentEmoji {
  /** The code. */
  actionData: string
  url: string
}

const key = () => storageKeyStarts.recentEmoji + (vuexBridge.getLogonUser()?.member_id ?? '')

/** The codes that the user took last, the newest first. */
export function recentEmoji(): string[] {
  const stored = storage.get<unknown>(key())
  if (!Array.isArray(stored)) return []
  return (stored as RecentEmoji[])
    .map(({ actionData }) => actionData)
    .filter(code => code in EXPRESSION_IMAGES)
}

export function rememberEmoji(code: string) {
  // With a to j stored, taking c gives c, a, b, d to j; taking a new code drops j.
  const codes = [code, ...recentEmoji().filter(other => other !== code)].slice(0, most)
  storage.set(
    key(),
    codes.map((actionData): RecentEmoji => ({ actionData, url: EXPRESSION_IMAGES[actionData]! })),
  )
}
