import { defineConfig } from 'vitest/config'
import { iconsPlugin } from './packages/web/base/icons/plugin.ts'
import { vuePlugin } from './packages/web/base/vuePlugin.ts'
import { leftOut } from './scripts/linuxTests.ts'

/** Contexts in a few threads. A process or thread for each file would spend most of its time on starting. */
const pool = 'vmThreads'

export default defineConfig({
  plugins: [vuePlugin(), iconsPlugin()],
  // Worktrees may share their packages, but not what a run makes of them.
  cacheDir: '.cache/vite',
  test: {
    // A stuck test still ends, and a slow one on a busy machine is no failure.
    testTimeout: 30_000,
    hookTimeout: 30_000,
    globalSetup: 'scripts/testEnvironment.js',
    setupFiles: ['packages/common/testing/patience.ts'],
    // Expected refusals leave traces: they are worth reading where a test fails.
    silent: 'passed-only',
    // Most of a run is loading: what was compiled once is kept.
    experimental: { fsModuleCache: true, fsModuleCachePath: '.cache/modules' },
    projects: [
      {
        extends: true,
        test: {
          name: 'shell',
          environment: 'node',
          include: ['**/*.test.ts'],
          exclude: [
            'node_modules',
            'dist',
            'packages/**',
            'persistent_src/**',
            'app/renderer/**',
            'e2e/**',
            ...leftOut,
          ],
        },
      },
      {
        extends: true,
        test: {
          name: 'plain',
          environment: 'node',
          pool,
          include: ['packages/**/*.test.ts', 'persistent_src/**/*.test.ts'],
          exclude: ['packages/web/**'],
        },
      },
      {
        extends: true,
        test: {
          name: 'web',
          environment: 'happy-dom',
          pool,
          // One file in place of two thousand, for each test file anew.
          deps: { optimizer: { client: { enabled: true, include: ['element-plus'] } } },
          setupFiles: ['packages/web/base/testing/happyDom.ts'],
          environmentOptions: {
            happyDOM: {
              settings: {
                // pages link style sheets that no test needs
                handleDisabledFileLoadingAsSuccess: true,
                // the shell lets the client's pages call the service
                fetch: { disableSameOriginPolicy: true },
              },
            },
          },
          include: ['packages/web/**/*.test.ts', 'app/renderer/**/*.test.ts'],
        },
      },
    ],
  },
})
