/*
 * Asks command-line tools about idle time and battery and reads the answers out of their text,
 * while staying awake depends on a child process that lives as long as the hold.
 */
import { spawn } from 'node:child_process'
import type { PowerParts } from '#runtime/desktop/host/power'
import type { runTool } from '#runtime/desktop/runTool'

export const isBattery = (supply: string) => /^Now drawing from 'Battery Power'/m.test(supply)

/** The system counts nanoseconds. */
export const idleSeconds = (registry: string) =>
  Math.floor(Number(/"HIDIdleTime" = (\d+)/.exec(registry)?.[1] ?? 0) / 1e9)

export const createPowerParts = (run: typeof runTool): PowerParts => ({
  idleTime: async () => idleSeconds((await run('/usr/sbin/ioreg', ['-c', 'IOHIDSystem'])).stdout),
  isOnBattery: async () => isBattery((await run('/usr/bin/pmset', ['-g', 'batt'])).stdout),
  keepAwake(what) {
    // It ends with the client, too.
    const args = [what === 'screen' ? '-d' : '-i', '-w', String(process.pid)]
    const guard = spawn('/usr/bin/caffeinate', args, { stdio: 'ignore' })
    // Without a listener, a failed start would throw and end the client.
    guard.on('error', error => process.emitWarning(error))
    // The child must not keep the client's event loop running.
    guard.unref()
    return () => void guard.kill()
  },
})
