import { defineConfig } from 'vitest/config'

/** Stories: the built client in a real browser, one file after another. */
export default defineConfig({
  test: {
    root: import.meta.dirname,
    include: ['**/*.story.ts'],
    globalSetup: './usedProfile.ts',
    environment: 'node',
    fileParallelism: false,
    // The service serves style sheets as they stand.
    css: { include: [/\?raw$/] },
    testTimeout: 60_000,
    hookTimeout: 60_000,
  },
})
