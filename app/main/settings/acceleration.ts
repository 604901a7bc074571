import { readFileSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'

const file = (userData: string) => join(userData, 'gpu-fallback.json')

/** Whether the graphics card failed this user before. */
export function isAccelerationOff(userData: string): boolean {
  try {
    return (JSON.parse(readFileSync(file(userData), 'utf8')) as { disabled?: unknown }).disabled === true
  } catch {
    return false
  }
}

export const turnAccelerationOff = (userData: string): void =>
  writeFileSync(file(userData), JSON.stringify({ disabled: true }))
