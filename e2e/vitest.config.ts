import { join } from 'node:path'
import { defineConfig } from 'vitest/config'
import { leftOutStories } from '../scripts/linuxTests.ts'
import { LongestFirst } from './longestFirst.ts'

/** Stories: the built client in a real browser, one file after another unless the command says how many at once. */
export default defineConfig({
  cacheDir: join(import.meta.dirname, '../.cache/vite-stories'),
  test: {
    root: import.meta.dirname,
    include: ['**/*.story.ts'],
    exclude: leftOutStories,
    globalSetup: ['../scripts/testEnvironment.js', './usedProfile.ts'],
    setupFiles: ['./steadyHand.ts', './tellFailure.ts'],
    environment: 'node',
    maxWorkers: 1,
    sequence: { sequencer: LongestFirst },
    silent: 'passed-only',
    experimental: {
      fsModuleCache: true,
      fsModuleCachePath: join(import.meta.dirname, '../.cache/modules-stories'),
    },
    // The service serves style sheets as they stand.
    css: { include: [/\?raw$/] },
    // As patient as the driver is with its pages: the usual second is short on a busy machine.
    expect: { poll: { interval: 20, timeout: 30_000 } },
    // Whatever a story waits for has its own end. These are for one that hangs.
    testTimeout: 300_000,
    hookTimeout: 300_000,
  },
})
